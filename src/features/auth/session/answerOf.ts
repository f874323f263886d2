/** Turns a rejected call into a failure with a message; `otherwise` is the fallback text. */
export const answerOf = <Answer>(
  call: Promise<Answer>,
  otherwise: string,
): Promise<Answer | { ok: false; message: string }> =>
  call.catch((error: unknown) => ({
    ok: false,
    message: (error instanceof Error && error.message) || otherwise,
  }));
