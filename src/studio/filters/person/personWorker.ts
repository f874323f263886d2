/**
 * Runs the model that finds people, for all sources. The model's runner loads its program as a classic script, which
 * only a classic worker can do. Such a worker has no static imports, so it loads the module with `import()`.
 */
import('./personModel').then(({ serve }) => serve());
