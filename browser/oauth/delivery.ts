/*
 * Waits for the outcome of an authorization in a popup and returns its hand-off. A listener for
 * the posted message and a poll of the service run side by side, and the first to settle decides,
 * whether it succeeds or fails. Both read the outcome through `handoffOf`. The caller's signal can
 * end the wait early, and an inner controller stops whatever still runs afterwards.
 */
import { fieldsOf, firstText } from '../../bridge/reading';
import { isOwnAnswer } from '../../host/api/failures';
import type { ServerClients } from '../../host/api/serverClients';
import { CancelledLoginError } from '../../host/oauth/browserSlot';

/**
 * A posted message must match both fields exactly. One with another version is ignored, which
 * leaves the outcome to the poll.
 */
const MESSAGE = { type: 'varnelo:studio-oauth', version: 1 };
const POLL_EVERY_MS = 1000;
const WITHIN_MS = 300_000;
/** After these answers, the service will never know more about the attempt. Any other error may pass. */
const FOR_GOOD = [400, 404];
/** The errors that providers report when the operator declines. */
const DECLINED = ['access_denied', 'user_cancelled_authorize'];

export type PendingAttempt = { provider: string; state: string; verifier: string; webOrigin: string };
type Given = {
  clients: Pick<ServerClients, 'userApiStatus'>;
  /** The origin of the last page. */
  callbackOrigin: string;
  /** The window of the Studio's own page. */
  messages: Pick<EventTarget, 'addEventListener'>;
  pollEveryMs?: number;
};

/**
 * A hand-off wins over an error in the same answer. Declining gets its own error class, so callers
 * can tell it from a failure.
 */
const handoffOf = (answer: unknown): string => {
  const { handoff, error, message } = fieldsOf(answer);
  const delivered = firstText(handoff);
  if (delivered) return delivered;
  if (DECLINED.includes(firstText(error))) throw new CancelledLoginError();
  throw new Error(firstText(error, message) || 'Authorization was not completed.');
};

/**
 * The last page posts the hand-off to the page that opened it. A message can get lost, so the service is asked as well.
 */
export const createDelivery = ({ clients, callbackOrigin, messages, pollEveryMs = POLL_EVERY_MS }: Given) => {
  const posted = ({ provider, state }: PendingAttempt, popup: unknown, signal: AbortSignal): Promise<string> =>
    new Promise((resolve, reject) => {
      const hear = (event: Event) => {
        const { origin, source, data } = event as MessageEvent;
        // Other windows can post to this page too. Their messages are skipped, not rejected,
        // because a rejection would end the attempt.
        if (origin !== callbackOrigin || source !== popup) return;
        const message = fieldsOf(data);
        const expected = { ...MESSAGE, provider, state };
        // Provider and `state` tie the message to this attempt, so one that belongs to another
        // attempt is skipped.
        if (Object.entries(expected).some(([name, value]) => message[name] !== value)) return;
        try {
          resolve(handoffOf(message));
        } catch (failure) {
          reject(failure);
        }
      };
      messages.addEventListener('message', hear, { signal });
    });

  const asked = async (body: PendingAttempt, signal: AbortSignal): Promise<string> => {
    const startedAt = performance.now();
    // The limit of five minutes is checked only between rounds, so a request that began in time
    // may still deliver after it.
    while (performance.now() - startedAt < WITHIN_MS) {
      await new Promise((resolve) => setTimeout(resolve, pollEveryMs));
      // The timer does not hear the signal, so an abort during the pause is noticed here, before
      // another request goes out.
      signal.throwIfAborted();
      const path = 'callback/web/studio/poll';
      const { status, data } = await clients.userApiStatus(path, { method: 'POST', body, signal });
      const answer = fieldsOf(data);
      // A 400 or 404 that does not pass `isOwnAnswer` is treated as temporary, and the polling
      // goes on.
      if (FOR_GOOD.includes(status) && isOwnAnswer(data))
        throw new Error(firstText(answer.message) || 'Authorization was not completed.');
      // A missing provider or state is accepted; only a differing one marks the answer as another
      // attempt's.
      const isOther = [answer.provider, answer.state].some(
        (name, index) => name !== undefined && name !== [body.provider, body.state][index],
      );
      if (status !== 200 || isOther) continue;
      if (answer.status === 'complete' && !firstText(answer.handoff))
        throw new Error('The authorization callback was incomplete. Please try again.');
      // Any other status leads to the next round.
      if (answer.status === 'complete' || answer.status === 'error') return handoffOf(answer);
    }
    throw new Error('Authorization timed out. Please try again.');
  };

  /** Returns the hand-off, whichever way it comes. */
  return async (attempt: PendingAttempt, popup: unknown, signal: AbortSignal): Promise<string> => {
    const waiting = new AbortController();
    const either = AbortSignal.any([signal, waiting.signal]);
    // Rejects as soon as the caller aborts, even during a pause of the poll. The inner signal
    // later removes this listener from the caller's signal.
    const ended = new Promise<never>((_resolve, reject) => {
      signal.addEventListener('abort', () => reject(signal.reason), { signal: waiting.signal });
    });
    try {
      // A signal that was aborted earlier does not fire its event again, so that case is caught
      // here.
      signal.throwIfAborted();
      return await Promise.race([posted(attempt, popup, either), asked(attempt, either), ended]);
    } finally {
      // Removes the message listener and ends the poll. The poll's late rejection is harmless,
      // because `Promise.race` already handles it.
      waiting.abort();
    }
  };
};
