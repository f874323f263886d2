/** A call that breaks off is a failure like any other, with the screen's own words when it has none. */
export const answerOf = <Answer>(
  call: Promise<Answer>,
  otherwise: string,
): Promise<Answer | { ok: false; message: string }> =>
  call.catch((error: unknown) => ({
    ok: false,
    message: (error instanceof Error && error.message) || otherwise,
  }));
