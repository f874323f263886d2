/*
 * Wraps a host call for a form, so that the screen gets a busy flag and an answer that it can show
 * directly.
 */
import { useState } from 'react';
import { answerOf } from './answerOf';

const UNAVAILABLE = 'Something went wrong. Close Studio, open it again and retry.';

type Refused = { ok: false; message?: string };
type Call<Request, Success> = ((request: Request) => Promise<({ ok: true } & Success) | Refused>) | undefined;

/** Calls the host from a sign-in screen. A failure always has a message for the operator. */
export const useAuthCall = () => {
  const [isBusy, setBusy] = useState(false);
  const ask = async <Request, Success>(
    call: Call<Request, Success>,
    request: Request,
    otherwise: string,
  ): Promise<({ ok: true } & Success) | { ok: false; message: string }> => {
    // The host may not offer this call at all; the flag is then never set.
    if (!call) return { ok: false, message: UNAVAILABLE };
    setBusy(true);
    const answer = await answerOf(call(request), otherwise);
    setBusy(false);
    // An empty message from the host also falls back to `otherwise`.
    return answer.ok ? answer : { ok: false, message: answer.message || otherwise };
  };
  return { isBusy, ask };
};
