/** Color inputs only accept #rrggbb. Projects may hold other forms. */
export const colorInputValue = (color: string, fallback: string): string => {
  const given = color.trim();
  if (/^#[\da-f]{6}$/i.test(given)) return given;
  return /^#[\da-f]{3}$/i.test(given) ? given.replace(/[\da-f]/gi, '$&$&') : fallback;
};
