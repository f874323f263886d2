/** The unsigned FNV-1a hash of a text's code units. It is the same on every computer, and not secure. */
export const fnv1aHash = (text: string): number => {
  let hash = 2166136261;
  for (let index = 0; index < text.length; index += 1) hash = Math.imul(hash ^ text.charCodeAt(index), 16777619);
  return hash >>> 0;
};
