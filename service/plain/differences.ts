/** How another service may differ from this one and still be right. `test/README.md` describes each difference. */
const DIFFERENCES = ['fields', 'strict', 'thin', 'fresh', 'list', 'refusal', 'slow', 'guests', 'input'] as const;
export type Difference = (typeof DIFFERENCES)[number];
/** The differences that are switched on. Tests may change them while the service runs. */
export type Plain = ReadonlySet<Difference>;

/** Reads "all", or names with commas between them. */
export const readDifferences = (given = ''): Difference[] => {
  if (given.trim() === 'all') return [...DIFFERENCES];
  const names = given.split(/[\s,]+/).filter(Boolean);
  return names.map((name) => {
    const known = DIFFERENCES.find((difference) => difference === name);
    if (!known) throw new Error(`The plain service has no "${name}". It has: ${DIFFERENCES.join(', ')}.`);
    return known;
  });
};
