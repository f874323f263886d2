/** A call that breaks off is a failure like any other. It may have no words for it: the screen then has. */
export const answerOf = <Answer>(call: Promise<Answer>): Promise<Answer | { ok: false; message: string }> =>
  call.catch((error: unknown) => ({ ok: false, message: error instanceof Error ? error.message : '' }));
