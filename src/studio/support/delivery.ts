import type { Failure, Result } from '../../../bridge/declaration';

/** What was held up with the question arrives about as soon as the answer. */
const LOOKS_AGAIN_AFTER_MS = 2000;
const REQUEST_TIMEOUT = 408;

/** The service may have taken the message although nothing came back. */
const saysNothing = ({ status = 0 }: Failure): boolean => status === 0 || status === REQUEST_TIMEOUT || status >= 500;

type Delivery<Arrived> = {
  /** An earlier attempt got no answer. */
  isUncertain: boolean;
  send: () => Promise<Result<{ arrived: Arrived }>>;
  /** Whether the service has what was sent. */
  find: () => Promise<Result<{ arrived: Arrived | undefined }>>;
};
export type Delivered<Arrived> = { ok: true; arrived: Arrived } | { ok: false; failure: Failure; isUncertain: boolean };

/** For questions: a connection that had been idle may break under the first, and is new for the second. */
export const askTwice = async <Answer>(ask: () => Promise<Result<Answer>>): Promise<Result<Answer>> => {
  const first = await ask();
  return !first.ok && saysNothing(first) ? ask() : first;
};

/** Sends what must not arrive twice: after a silence only the service knows, and nothing is sent again before it says. */
export const deliver = async <Arrived>({ isUncertain, send, find }: Delivery<Arrived>): Promise<Delivered<Arrived>> => {
  const look = async () => {
    const first = await askTwice(find);
    if (!first.ok || first.arrived) return first;
    await new Promise((resolve) => setTimeout(resolve, LOOKS_AGAIN_AFTER_MS));
    return askTwice(find);
  };

  if (isUncertain) {
    const found = await look();
    if (!found.ok) return { ok: false, failure: found, isUncertain: true };
    if (found.arrived) return { ok: true, arrived: found.arrived };
  }
  const answer = await send();
  if (answer.ok) return answer;
  if (!saysNothing(answer)) return { ok: false, failure: answer, isUncertain: false };
  const found = await look();
  if (found.ok && found.arrived) return { ok: true, arrived: found.arrived };
  return { ok: false, failure: answer, isUncertain: true };
};
