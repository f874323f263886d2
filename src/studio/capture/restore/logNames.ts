/** Lists names for a line of the log. */
export const quotedNames = (names: readonly (string | undefined)[]): string =>
  names.map((name) => `"${name || 'unnamed'}"`).join(', ') || 'none';
