/**
 * Runs the model that finds persons, for all sources. The model's runner loads its program as a classic script, which
 * only a classic worker can; there modules can be loaded, but not named at the top of a file.
 */
import('./personModel').then(({ serve }) => serve());
