/*
 * Answers the bridge's production, webinar and invitation requests by calling the service with the
 * user's token. Productions and webinars are described by tables: `run` takes an entry through
 * `refuse`, `send` and `confirm`, and turns a failed call into an answer with `ok: false`.
 * Requests that join, check or leave a contribution also pass through `ends`, which remembers what
 * is open and ends it when the page goes. Invitations have no table and share `askInvitations`.
 * The caller gets back the functions that end open contributions at shutdown and at sign-out.
 */
import type { PendingInvitation } from '../../bridge/guests/invitations';
import type { ProductionRecord } from '../../bridge/guests/production';
import { type Fields, fieldsOf, isObjectId, isRecord, textOf } from '../../bridge/reading';
import { createExtraFields } from '../api/extraFields';
import { isMissingOrInvalidVarNeloKey, normalizeAxiosError, ownStatusOf } from '../api/failures';
import { guestsDisabled, signedOut } from '../api/refusals';
import type { ServerClients } from '../api/serverClients';
import type { ServerUrls } from '../config/serverUrls';
import type { HostLog } from '../hostLog/hostLog';
import type { Shared } from '../shared';
import type { UserRecords } from '../user/userApi';
import { createContributionEnds } from './contributionEnds';
import { type ProductionRequest, productionRequests } from './requests';
import { webinarRequests } from './webinarRequests';

type Given = UserRecords & {
  log: Pick<HostLog, 'info' | 'warn'>;
  clients: Pick<ServerClients, 'getDesktopClientMetadata'>;
  mainWindow: Pick<Shared['mainWindow'], 'onPageGone' | 'onPageNavigated'>;
  urls: Pick<ServerUrls, 'FEATURE_REMOTE_GUESTS'>;
  powerSave: { start: () => void; stop: () => void };
};

/**
 * If both tables had an entry of the same name, the one for webinars would win.
 */
const requests = { ...productionRequests, ...webinarRequests };
const UNAUTHORIZED = 401;
/** A guest may be waiting for admission, so a late answer is abandoned, and the page asks again. */
const LIST_WITHIN_MS = 5000;

/**
 * Answers pages' requests about productions. The host itself stores only what must end with the page. All other data
 * stays at the service.
 */
export const registerProductionHandlers = ({ bridge, clients, account, urls, mainWindow, powerSave, log }: Given) => {
  // The token is looked up at the moment of ending, since no payload from the page is at hand
  // then.
  const ends = createContributionEnds({ clients, currentToken: () => account.tokenFromPayload({}), powerSave, log });
  mainWindow.onPageGone(ends.endAll);
  mainWindow.onPageNavigated(ends.endAll);
  // Created once per host, because it remembers across requests that the service does not know
  // `recording`.
  const sendKnownFields = createExtraFields();
  // `ends` reads the objects returned here: `contribution.id` after a join, and `ok`, `status` and
  // `contribution` after a heartbeat or disconnect. Renaming these fields would leave
  // contributions open or forget them too late.
  const run = async (request: ProductionRequest, payload: unknown) => {
    const token = account.tokenFromPayload(payload);
    const asked = fieldsOf(payload);
    if (!urls.FEATURE_REMOTE_GUESTS) return guestsDisabled;
    if (!token) return signedOut;
    const refusal = request.refuse?.(asked);
    if (refusal) return { ok: false, message: refusal };

    const { path, ...options } = request.send(asked, clients.getDesktopClientMetadata());
    try {
      // Entries without a method only read, so they can be abandoned and asked again. A request
      // that changes something gets no limit here, because giving up would leave its result
      // unknown. `options` is spread afterwards, so an entry can set its own limit.
      const timeoutMs = options.method ? undefined : LIST_WITHIN_MS;
      // `plain` is the same query without `recording`, for a service that refuses that parameter.
      const params = { full: options.params, plain: options.params && { ...options.params, recording: undefined } };
      const { data } = await sendKnownFields('list', params, (known) =>
        clients.userAxios(path, { token, timeoutMs, ...options, params: known }),
      );
      // Some lists are sent without a record around them.
      const answer = Array.isArray(data) ? { messages: data } : fieldsOf(data);
      // A successful reply is not enough. If ending a production returns another id, `confirm`
      // gives nothing and the page is told `unconfirmed`.
      const confirmed = request.confirm(answer, asked);
      if (confirmed) return { ok: true, ...confirmed };
      return { ok: false, message: request.unconfirmed };
    } catch (failure) {
      return {
        ok: false,
        // The page reads 403 and 404 as the service's decision about one production, invitation or guest.
        status: ownStatusOf(failure) || undefined,
        authInvalid: ownStatusOf(failure) === UNAUTHORIZED,
        message: normalizeAxiosError(failure, request.failed),
      };
    }
  };
  // Names must match those in the request tables. The type does not check this, and a wrong name
  // would fall back to `run`, so that contribution would no longer end with its page.
  const runs: Partial<Record<string, (request: ProductionRequest, payload: unknown) => Promise<unknown>>> = {
    // `keep` gets the promise and not its result, so it also knows of a join that is still under
    // way when the page goes.
    joinContribution: (request, payload) => ends.keep(run(request, payload)),
    // A 403, or a contribution with an `endedReason`, makes `ends` forget it, so it is not
    // disconnected a second time.
    heartbeatContribution: (request, payload) => ends.follow(run(request, payload), fieldsOf(payload)),
    disconnectContribution: (request, payload) => ends.follow(run(request, payload), fieldsOf(payload)),
  };
  // The request table has checked each answer, so it has the type that the bridge declares.
  for (const [name, request] of Object.entries(requests)) {
    const answer = runs[name] ?? run;
    bridge.answer('production', name as keyof typeof requests, (payload) => answer(request, payload) as never);
  }

  const askInvitations = async (payload: unknown, path: string, method: 'GET' | 'POST', failed: string) => {
    const token = account.tokenFromPayload(payload);
    if (!token) return signedOut;
    try {
      const given = method === 'POST' ? { body: {} } : { timeoutMs: LIST_WITHIN_MS };
      const { status, data } = await clients.userAxios(path, { method, token, ...given });
      return { ok: true, status, data: data ?? null } as const;
    } catch (failure) {
      // A missing or invalid key also counts as a lost sign-in, even if the status is not 401.
      const authInvalid = ownStatusOf(failure) === UNAUTHORIZED || isMissingOrInvalidVarNeloKey(failure);
      const message = normalizeAxiosError(failure, failed);
      return { ok: false, status: ownStatusOf(failure), authInvalid, message } as const;
    }
  };
  const answerInvitation = async (payload: Fields, action: 'hold' | 'accept' | 'decline', failed: string) => {
    const id = textOf(payload.inviteId);
    // The id becomes part of the path, so anything but an object id is refused without a request.
    if (!isObjectId(id)) return { ok: false, message: 'Unknown invitation.' } as const;
    return askInvitations(payload, `productions/invitations/${id}/${action}`, 'POST', failed);
  };
  bridge.answer('invitations', 'pending', async (payload) => {
    const path = `productions/invitations/pending?client=${clients.getDesktopClientMetadata().registrationSource}`;
    const answer = await askInvitations(payload, path, 'GET', 'Unable to read your invitations.');
    // Refusals carry an empty list as well, so the page can read `invitations` either way.
    if (!answer.ok) return { ...answer, invitations: [] };
    const { invitations } = fieldsOf(answer.data);
    const isList = Array.isArray(invitations);
    return { ok: true, invitations: isList ? (invitations as PendingInvitation[]) : [] } as const;
  });
  bridge.answer('invitations', 'hold', (payload) =>
    answerInvitation(payload, 'hold', 'Unable to answer the invitation.'),
  );
  bridge.answer('invitations', 'decline', (payload) =>
    answerInvitation(payload, 'decline', 'Unable to decline the invitation.'),
  );
  bridge.answer('invitations', 'accept', async (payload) => {
    const answer = await answerInvitation(payload, 'accept', 'Unable to accept the invitation.');
    if (!answer.ok) return answer;
    const { invite, production } = fieldsOf(answer.data);
    // An invitation that has ended still gives `ok: true`, but with an empty `inviteCode` and
    // possibly no production.
    return {
      ok: true,
      inviteCode: textOf(fieldsOf(invite).code),
      production: isRecord(production) ? (production as ProductionRecord) : null,
    } as const;
  });

  // `cleanup` looks up the current token itself, while sign-out has to pass in the token to use.
  return { cleanup: ends.endAll, shutdownForSignOut: ends.endForSignOut };
};
