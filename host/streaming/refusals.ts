import type { OwnerIngestRefusal } from '../../bridge/broadcast/stream';
import { maskSensitiveLogLine } from '../../bridge/masking';
import { fieldsOf, firstText, textOf } from '../../bridge/reading';
import { ApiFailure, normalizeAxiosError, ownStatusOf, statusOf } from '../api/failures';
import type { HostLog } from '../hostLog/hostLog';

/** The status of a refusal, and whether its message is plain text. A web page has been left out before. */
export const answeredWith = (failure: unknown) =>
  failure instanceof ApiFailure && {
    status: ownStatusOf(failure),
    ...(textOf(failure.data).trim() && { isPlainText: true as const }),
  };

/** The service may repeat what it received. So stream keys are masked in its message, and its body is not passed on. */
const refusalOf = (failure: unknown, fallback: string, streamKeys: string[]): OwnerIngestRefusal => {
  const answer = failure instanceof ApiFailure ? failure : undefined;
  const body = fieldsOf(answer?.data);
  const code = String(body.code || answer?.headers?.get('x-error-code') || '');
  const title = maskSensitiveLogLine(firstText(body.title), streamKeys);
  return {
    ok: false,
    ...answeredWith(failure),
    ...(code && { code }),
    ...(title && { title }),
    message: maskSensitiveLogLine(normalizeAxiosError(failure, fallback), streamKeys),
  };
};

/** Logs a failed request of a broadcast, and returns the answer for the page. */
export const createRefusals =
  (log: Pick<HostLog, 'error'>) =>
  (channel: string, failure: unknown, fallback: string, streamKeys: string[]): OwnerIngestRefusal => {
    const refusal = refusalOf(failure, fallback, streamKeys);
    const told = { status: statusOf(failure), code: refusal.code, message: refusal.message };
    log.error('stream', `[VarNelo Desktop] stream:${channel} failed ${JSON.stringify(told)}`);
    return refusal;
  };
