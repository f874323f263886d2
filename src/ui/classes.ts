/** Joins the class names that apply. */
export const classes = (...names: (string | false | null | undefined)[]): string => names.filter(Boolean).join(' ');

/** What a thing does on air: red for now, violet for next, amber for what needs a person. */
export type Tally = 'air' | 'next' | 'alert';
