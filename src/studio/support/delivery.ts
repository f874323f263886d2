import type { Failure, Result } from '../../../bridge/declaration';

/** A message that was delayed on its way may arrive shortly after the first look. */
const LOOKS_AGAIN_AFTER_MS = 2000;
const REQUEST_TIMEOUT = 408;

/** With such a failure, the service may still have received the message. */
export const saysNothing = ({ status = 0 }: Failure): boolean =>
  status === 0 || status === REQUEST_TIMEOUT || status >= 500;

type Delivery<Arrived> = {
  /** An earlier attempt got no answer. */
  isUncertain: boolean;
  send: () => Promise<Result<{ arrived: Arrived }>>;
  /** Looks on the service for a message that an earlier attempt has delivered. */
  find: () => Promise<Result<{ arrived: Arrived | undefined }>>;
};
export type Delivered<Arrived> = { ok: true; arrived: Arrived } | { ok: false; failure: Failure; isUncertain: boolean };

/** For reads only. An idle connection may break on the first try; the second one uses a new connection. */
export const askTwice = async <Answer>(ask: () => Promise<Result<Answer>>): Promise<Result<Answer>> => {
  const first = await ask();
  return !first.ok && saysNothing(first) ? ask() : first;
};

/** Sends a message that must not arrive twice. After an attempt without an answer, it asks the service before it sends again. */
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
