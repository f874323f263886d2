/**
 * Explains why a connection failed. `fetch` has the reason in its `cause`. If a server name has several addresses, the
 * error itself has no message, but one error for each address.
 */
export const connectionFailureText = (failure: unknown): string => {
  if (!(failure instanceof Error)) return '';
  const inner = failure instanceof AggregateError ? failure.errors : [failure.cause];
  return inner.map(connectionFailureText).filter(Boolean).join(', ') || failure.message;
};
