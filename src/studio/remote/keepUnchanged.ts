/** Returns the earlier record if the next one is equal, so that nothing is drawn again. */
export const keepUnchanged = <Record extends object>(before: Record | undefined, next: Record): Record => {
  if (!before) return next;
  const fields = Object.keys(next) as (keyof Record)[];
  const isSame = (field: keyof Record) =>
    Object.is(before[field], next[field]) ||
    (typeof next[field] === 'object' && JSON.stringify(before[field]) === JSON.stringify(next[field]));
  return fields.length === Object.keys(before).length && fields.every(isSame) ? before : next;
};
