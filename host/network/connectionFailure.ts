/**
 * Why a connection failed, or nothing. `fetch` keeps the reason in its cause, and a name with several addresses fails
 * without words of its own, with one failure for each address.
 */
export const connectionFailureText = (failure: unknown): string => {
  if (!(failure instanceof Error)) return '';
  const inner = failure instanceof AggregateError ? failure.errors : [failure.cause];
  return inner.map(connectionFailureText).filter(Boolean).join(', ') || failure.message;
};
