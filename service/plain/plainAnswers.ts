/*
 * Stands between a call and its handler and changes what a Studio gets, according to the
 * differences that are on. The request is adapted first, then possibly delayed and checked for
 * additional fields, and the reply is bent last. A refusal skips the bending and may become plain
 * text, a page or an empty body instead. Calls from the service's own programs go straight to the
 * handler.
 */
import { setTimeout as sleep } from 'node:timers/promises';
import { asFields, asList, type Fields } from '../http/fields';
import { isOwnProgram } from '../http/origins';
import { Refusal } from '../http/refusal';
import { type Call, findRoute, Reply } from '../http/routes';
import { createDestinationLists } from './destinationLists';
import type { Plain } from './differences';
import { ANSWERS, barest, DECIDED } from './fields';

/** An answer may overtake the one before it. */
const TAKES_MS = [2000, 1000];
const ENDS_AFTER_MS = 12_000;

/** The Studio decides by these codes, so every service has them. */
const NEEDED_CODES =
  /^(VERO_OPEN_ON_ANOTHER_DEVICE|WEBINAR_ROOM_FULL|TELEGRAM_.+|PHONE_CODE_.+|PASSWORD_HASH_INVALID)$/;

const FROM_GATEWAY = [502, 504];

/** Whether a call holds a field that only this service knows. */
const hasExtraFields = ({ body, query }: Call): boolean =>
  ['isRecovery', 'hasFailed'].some((name) => name in body) ||
  query.has('recording') ||
  asList(body.selectedDestinations).some((item) => 'serverURL' in item && 'destinationId' in item);

/** Refuses as a service or a gateway does that knows no JSON. */
const refuseWithoutJson = ({ status, message, details }: Refusal): Reply | undefined => {
  // `undefined` means that the refusal is thrown on as it is. One that carries an access token
  // must keep its details too, since a bare text would lose them.
  if (NEEDED_CODES.test(details.code ?? '') || details.accessToken) return undefined;
  if (status === 404) return new Reply(status, '');
  if (!FROM_GATEWAY.includes(status)) return new Reply(status, message, { 'content-type': 'text/plain' });
  const page = `<html><head><title>${status}</title></head><body><h1>${message}</h1></body></html>`;
  return new Reply(status, page, { 'content-type': 'text/html' });
};

/** Bends each answer to a Studio. The programs of this folder are no Studios: they get their answers as they are. */
export const createPlainAnswers = (plain: Plain) => {
  const destinations = createDestinationLists();
  let calls = 0;

  const takeTime = async ({ path }: Call, answer: () => Promise<Reply>): Promise<Reply> => {
    calls += 1;
    // The counter is shared by all calls, so the times alternate: the first call takes 1000 ms,
    // the second 2000, the third 1000. If the third starts right after the second, it is answered
    // first. Half of the time passes before the handler and half after it. Ending a stream waits
    // 12 seconds in place of the first half.
    const halfWay = (TAKES_MS[calls % TAKES_MS.length] ?? 0) / 2;
    await sleep(path === 'rtmp/end-stream' ? ENDS_AFTER_MS : halfWay);
    const reply = await answer();
    await sleep(halfWay);
    return reply;
  };

  const bend = (call: Call, reply: Reply): Reply => {
    const { status, body, headers } = reply;
    // Texts, lists, `null` and instances of classes go out untouched, because the steps below work
    // on named fields.
    const isRecord = typeof body === 'object' && body !== null && Object.getPrototypeOf(body) === Object.prototype;
    if (!isRecord) return reply;
    let bent: Fields = asFields(body);
    if (plain.has('list') && call.path === 'rtmp/active-live') bent = destinations.bend(bent);
    const shape = findRoute(ANSWERS, call.method, call.path)?.found;
    if (plain.has('fields') && shape) bent = asFields(barest(shape, bent));
    // The contribution is taken from the untouched `body`, not from `bent`, so a field that
    // `fields` has just removed can still appear in the answer to a decision.
    const decided = findRoute(DECIDED, call.method, call.path)?.found;
    if (plain.has('thin') && decided)
      bent = { ...bent, contribution: barest(decided(call), asFields(body).contribution) };
    return new Reply(status, bent, headers);
  };

  return async (call: Call, answer: (call: Call) => Promise<Reply>): Promise<Reply> => {
    if (isOwnProgram(call)) return answer(call);
    const read = plain.has('list') ? { ...call, body: destinations.readCall(call.body) } : call;
    // A function, so that `takeTime` can wait before anything is carried out. The strict check
    // looks at the call as the Studio sent it, while the handler gets the adapted body in `read`.
    const carryOut = async () => {
      if (plain.has('strict') && hasExtraFields(call)) throw new Refusal(400, 'The request has an unknown field.');
      return answer(read);
    };
    try {
      return bend(call, await (plain.has('slow') ? takeTime(call, carryOut) : carryOut()));
    } catch (error) {
      // Errors that are no `Refusal` are thrown on unchanged, whatever differences are on.
      const refusal = plain.has('refusal') && error instanceof Refusal ? refuseWithoutJson(error) : undefined;
      if (refusal) return refusal;
      throw error;
    }
  };
};
