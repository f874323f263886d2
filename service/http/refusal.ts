/** A call that the service answers with an error: `message` is a sentence for the operator, `code` a word for programs. */
export class Refusal extends Error {
  constructor(
    readonly status: number,
    message: string,
    /** Further members of the answer, `code` among them. */
    readonly details: { code?: string; [member: string]: unknown } = {},
  ) {
    super(message);
  }
}
