/** A number with its noun, such as "1 scene" or "3 scenes". */
export const counted = (count: number, noun: string): string => `${count} ${noun}${count === 1 ? '' : 's'}`;
