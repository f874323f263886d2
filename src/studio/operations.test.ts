/*
 * Parses the program's sources and compares two lists: the functions offered by objects that
 * `create…` functions return, and the names that are read anywhere. An offered name that nobody
 * reads fails the test. Names are matched without their owner, so one read of `close` covers each
 * operation called `close`.
 */
import { parseSync } from 'vite';
import { expect, test } from 'vitest';

/** The lint finds unused exports only. This test finds unused functions in the objects that `create…` returns. */
const files = import.meta.glob<string>(
  ['/{bridge,host,service,shell,src}/**/*.{ts,tsx}', '!**/*.{test,fixture,assembly,d}.*'],
  { query: '?raw', import: 'default', eager: true },
);

type Node = { type: string; start: number } & Record<string, unknown>;
const isNode = (value: unknown): value is Node => typeof (value as Node | null)?.type === 'string';
/**
 * A field can hold one node or an array of them. Flattening one level reaches both, and isNode
 * drops strings, numbers and null.
 */
const childrenOf = (node: Node): Node[] => Object.values(node).flat().filter(isNode);
const within = (node: Node): Node[] => [node, ...childrenOf(node).flatMap(within)];
const nameOf = (key: unknown): string => String((key as Node | null)?.name ?? (key as Node | null)?.value ?? '');
/**
 * The ending matches arrow functions as well as plain function expressions.
 */
const isFunction = ({ type }: Node): boolean => type.endsWith('FunctionExpression');

/** The object that a function returns, and the objects inside it, such as `actions`. */
const givenBack = (made: Node): Node[] => {
  const body = made.body as Node;
  // Looks at the last statement of a block only, so the object has to be returned there.
  const returned = body.type === 'BlockStatement' ? (body.body as Node[]).at(-1)?.argument : body;
  const objects = (value: unknown): Node[] => {
    if (!isNode(value) || value.type !== 'ObjectExpression') return [];
    return [value, ...(value.properties as Node[]).flatMap((property) => objects(property.value))];
  };
  return objects(returned);
};

test('every operation of a service has a caller', { timeout: 30_000 }, () => {
  const read = new Set<string>();
  const offered: { place: string; name: string }[] = [];
  for (const [file, text] of Object.entries(files)) {
    const nodes = within(parseSync(file, text).program as unknown as Node);
    const makers = nodes.filter(({ type, id, init }) => {
      return type === 'VariableDeclarator' && /^create[A-Z]/.test(nameOf(id)) && isNode(init) && isFunction(init);
    });
    // Lets shorthand entries such as `refresh` count, whose value is a name and not a function.
    const functions = new Set(nodes.filter(({ init }) => isNode(init) && isFunction(init)).map(({ id }) => nameOf(id)));
    for (const node of nodes) {
      if (node.type === 'MemberExpression') read.add(nameOf(node.property));
      if (node.type === 'ObjectPattern') for (const { key } of node.properties as Node[]) read.add(nameOf(key));
      // Some functions are called by a name in a string, such as "undo" and "redo".
      if (node.type === 'Literal' && typeof node.value === 'string') read.add(node.value);
    }
    for (const { properties } of makers.flatMap(({ init }) => givenBack(init as Node)))
      for (const { key, value, start } of properties as (Node & { key?: Node })[])
        if (key?.type === 'Identifier' && isNode(value) && (isFunction(value) || functions.has(nameOf(value))))
          offered.push({ name: nameOf(key), place: `${file}:${text.slice(0, start).split('\n').length}` });
  }
  // Guards against a glob or parser that finds nothing, since the empty list would pass the next
  // check.
  expect(offered.length).toBeGreaterThan(500);
  expect(offered.filter(({ name }) => !read.has(name)).map(({ name, place }) => `${name} (${place})`)).toEqual([]);
});
