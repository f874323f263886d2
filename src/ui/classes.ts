/** Joins the class names that apply. */
export const classes = (...names: (string | false | null | undefined)[]): string => names.filter(Boolean).join(' ');

/** The colors of the show: red is on air, violet is next, amber needs attention. */
export type Tally = 'air' | 'next' | 'alert';
