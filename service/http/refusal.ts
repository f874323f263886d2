/** An error answer: `message` is a sentence for the operator, `code` is for programs. */
export class Refusal extends Error {
  constructor(
    readonly status: number,
    message: string,
    /** Further fields of the answer, including `code`. */
    readonly details: { code?: string; [member: string]: unknown } = {},
  ) {
    super(message);
  }
}
