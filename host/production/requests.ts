/*
 * Builds the calls to the service about productions and decides whether its answers count. Each
 * entry of the table works on its own: `refuse` looks at the page's fields, `send` turns them into
 * a path and a body, and `confirm` compares the answer with the same fields. `send` relies on
 * `refuse` having passed, since it does not check the required ids again. The small helpers before
 * the table build the paths, checks and confirmations that the entries share. Nothing here keeps
 * state or contacts the service itself.
 */
import type { ClientMetadata } from '../../bridge/app/app';
import { type Fields, fieldsOf, isObjectId, isRecord, textOf } from '../../bridge/reading';
import { isBackstageMessage, normalizeInvite, WEBINAR_ROLES } from './records';

/** One request that a page can send to the service about productions. */
export type ProductionRequest = {
  /** Returns the reason why the request is not sent, if there is one. */
  refuse?: (asked: Fields) => string | undefined;
  /**
   * The list requests leave out `method` and may give `params`, while the requests that change
   * something name their method.
   */
  send: (
    asked: Fields,
    client: ClientMetadata,
  ) => { method?: 'POST' | 'PATCH'; path: string; params?: Fields; body?: Fields };
  /** Returns the page's answer if the service has confirmed exactly what was requested. */
  confirm: (answer: Fields, asked: Fields) => Fields | undefined;
  unconfirmed: string;
  failed: string;
};

/**
 * Trims first and cuts afterwards, so spaces at the start do not use up the permitted length.
 * Without `longest`, `slice(0, undefined)` keeps the whole text.
 */
export const trimmed = (value: unknown, longest?: number): string => textOf(value).trim().slice(0, longest);
/**
 * Encoding keeps an id within one segment of the path: 'a/b' becomes 'a%2Fb' and cannot add a
 * segment of its own.
 */
export const inPath = (id: unknown): string => encodeURIComponent(trimmed(id));
/**
 * Builds a check that gives the same message whichever of the named fields is missing. A field
 * that holds only spaces counts as missing.
 */
export const needs =
  (message: string, ...names: string[]) =>
  (asked: Fields): string | undefined =>
    names.every((name) => trimmed(asked[name])) ? undefined : message;
export const firstRefusal =
  (...refusals: ((asked: Fields) => string | undefined)[]) =>
  (asked: Fields): string | undefined => {
    // The order of the checks decides which message the page gets. Later checks do not run after
    // the first refusal, so checks for ids come before checks for values.
    for (const refuse of refusals) {
      const message = refuse(asked);
      if (message) return message;
    }
    return undefined;
  };
/**
 * Returns the matching word itself, typed as one of the list, or `undefined`. The comparison is
 * exact, so a caller that tolerates spaces around a word has to trim it first.
 */
export const oneOf = <Word extends string>(words: readonly Word[], value: unknown): Word | undefined =>
  words.find((word) => word === value);
/**
 * Made for spreading into an answer: if the value is not a record, the key is absent instead of
 * being present with an unusable value.
 */
const given = (name: string, value: unknown): Fields => (isRecord(value) ? { [name]: value } : {});

export const needsProduction = needs('productionId is required.', 'productionId');
export const needsContribution = needs(
  'productionId and contributionId are required.',
  'productionId',
  'contributionId',
);
/**
 * One of the two ids is enough here, because `backstagePath` can build a path from either. If both
 * are given, it uses the contribution.
 */
const needsRoom = ({ productionId, contributionId }: Fields) =>
  trimmed(productionId) || trimmed(contributionId) ? undefined : 'productionId or contributionId is required.';

/**
 * `rest` is appended as it stands, so it must bring its own slash, and any id inside it must
 * already have gone through `inPath`.
 */
export const ofProduction = ({ productionId }: Fields, rest = '') => `productions/${inPath(productionId)}${rest}`;
export const ofContribution = (asked: Fields, rest: string) =>
  ofProduction(asked, `/contributions/${inPath(asked.contributionId)}/${rest}`);
/**
 * Unlike `ofContribution`, this path carries no production id. It serves requests that may know
 * only their own contribution, such as the heartbeat.
 */
const ofOwnContribution = ({ contributionId }: Fields, rest: string) =>
  `productions/contributions/${inPath(contributionId)}/${rest}`;
/** The chat has one path for the owner and another for guests. */
const backstagePath = (asked: Fields) =>
  trimmed(asked.contributionId)
    ? ofOwnContribution(asked, 'backstage/messages')
    : ofProduction(asked, '/backstage/messages');

/** An invalid record in a list is left out. The others stay. */
const hasId = (record: unknown): boolean => trimmed(fieldsOf(record).id) !== '';

/**
 * The asked id is trimmed just as it was for the path. Otherwise an id with a stray space would
 * reach the right production and then fail this comparison.
 */
export const isAskedProduction = (answer: Fields, asked: Fields) =>
  fieldsOf(answer.production).id === trimmed(asked.productionId);
/** Confirms a change to a contribution: it must be the requested one, and `holds` must find the change in it. */
const contributed =
  (holds: (contribution: Fields, asked: Fields) => boolean) =>
  (answer: Fields, asked: Fields): Fields | undefined => {
    // The result is built anew from `production` and `contribution`, so other parts of the answer
    // are dropped. An entry that needs more, such as `enforcement`, has to add it afterwards.
    const contribution = fieldsOf(answer.contribution);
    const isAsked = isAskedProduction(answer, asked) && contribution.id === trimmed(asked.contributionId);
    return isAsked && holds(contribution, asked) ? { production: answer.production, contribution } : undefined;
  };
/**
 * Guests' requests need not name a production, so an id on the returned contribution is what
 * counts as confirmation here.
 */
const ownContribution = ({ contribution }: Fields) => (fieldsOf(contribution).id ? { contribution } : undefined);

const TALLY_STATES = ['idle', 'preview', 'program'];
const ADMISSIONS = ['approved', 'declined'];
const HEARTBEATS = ['connecting', 'vero', 'muted', 'disconnected'];
const METRICS = ['bitrateKbps', 'fps', 'width', 'height', 'rttMs', 'packetLossPct', 'audioLevel'];

/**
 * Texts longer than these limits are cut, not refused. The limits count UTF-16 units, as `slice`
 * does.
 */
const LONGEST_INVITEE = 254;
const LONGEST_LABEL = 80;
const LONGEST_DEVICE_ID = 160;

const metricsOf = (metrics: unknown): Fields =>
  Object.fromEntries(
    METRICS.flatMap((name) => {
      const value = fieldsOf(metrics)[name];
      // `Number(null)` and `Number('')` are both 0, so these values are excluded first; otherwise
      // an absent measurement would be reported as a real zero. For example, `{ fps: '30', width:
      // '', rttMs: 'n/a' }` becomes `{ fps: 30 }`.
      const isGiven = value !== undefined && value !== null && value !== '' && Number.isFinite(Number(value));
      return isGiven ? [[name, Number(value)]] : [];
    }),
  );

const COMMENT_TYPES = ['comment', 'gift', 'reaction', 'share'];
/**
 * The limit applies before invalid comments are dropped, so those also use up places: if 10 of the
 * first 200 are invalid, 190 are sent, even when more comments follow.
 */
const MOST_COMMENTS = 200;
/**
 * Stricter than `needsProduction`, which accepts any text that is not blank: here the trimmed id
 * must also pass `isObjectId`.
 */
export const isProductionId = ({ productionId }: Fields): boolean => isObjectId(trimmed(productionId));

/** The comments that the service accepts, cut to the length that it stores. */
const veroCommentsOf = ({ comments }: Fields): Fields[] =>
  (Array.isArray(comments) ? comments : []).slice(0, MOST_COMMENTS).flatMap((given) => {
    const comment = fieldsOf(given);
    // Cuts without trimming, unlike `trimmed`, so spaces at the start of a comment stay and count
    // towards its length.
    const field = (name: string, longest?: number) => textOf(comment[name]).slice(0, longest);
    const externalId = field('externalId', 200);
    const text = field('text', 2000);
    const picture = field('authorPictureUrl', 2000);
    // A comment without an id, a text or a known type is dropped by returning an empty array to
    // `flatMap`. The remaining fields have a fallback, may be empty or are left out.
    if (!externalId || !text || !oneOf(COMMENT_TYPES, comment.type)) return [];
    return {
      externalId,
      platform: field('platform', 40) || 'unknown',
      type: comment.type,
      authorName: field('authorName', 120),
      ...(picture && { authorPictureUrl: picture }),
      text,
      ...(field('createdAt') && { createdAt: field('createdAt') }),
    };
  });

/** The requests, by their names on the bridge. */
export const productionRequests = {
  create: {
    // An empty title gets the default name, and an empty `streamId` becomes `undefined`. The
    // body's `client` is the platform from the client metadata, whereas `joinContribution` fills
    // the same field from `registrationSource`.
    send: ({ title, streamId }, { platform: client }) => ({
      method: 'POST',
      path: 'productions',
      body: { title: title || 'VarNelo Studio Production', streamId: streamId || undefined, client },
    }),
    // The production may be wrapped in `production` or be the answer itself. There is no requested
    // id to compare with yet, so having an id is enough.
    confirm: (answer) => {
      const production = isRecord(answer.production) ? answer.production : answer;
      return production.id ? { production } : undefined;
    },
    unconfirmed: 'The production API did not return a valid production.',
    failed: 'Unable to create a production invite workspace.',
  },
  end: {
    refuse: needsProduction,
    send: (asked) => ({ method: 'POST', path: ofProduction(asked, '/end') }),
    confirm: (answer, asked) => {
      // The default of 0 applies only if the count is absent. A `null` or a fraction fails the
      // integer check below, and the ending then counts as unconfirmed even if the status is
      // 'ended'.
      const { production, terminatedContributions = 0, enforcement } = answer;
      const hasEnded = isAskedProduction(answer, asked) && fieldsOf(production).status === 'ended';
      return hasEnded && Number.isInteger(terminatedContributions)
        ? { production, terminatedContributions, enforcement }
        : undefined;
    },
    unconfirmed: 'The production API did not confirm termination.',
    failed: 'Unable to end the production.',
  },
  createInvite: {
    refuse: needsProduction,
    send: (asked) => {
      // These fields are passed on just as the page gave them. Only `webinarRole`, `autoApprove`
      // and `invitee` are checked or shortened here.
      const { expiresInMinutes, maxUses, name, requireVarNeloAuth, allowBackstageChat, role, reserveSeats } = asked;
      return {
        method: 'POST',
        path: ofProduction(asked, '/invites'),
        body: {
          expiresInMinutes,
          maxUses,
          name,
          requireVarNeloAuth,
          allowBackstageChat,
          role,
          reserveSeats,
          webinarRole: oneOf(WEBINAR_ROLES, asked.webinarRole),
          autoApprove: asked.autoApprove === true || undefined,
          invitee: trimmed(asked.invitee, LONGEST_INVITEE) || undefined,
        },
      };
    },
    // An invitation is useless without a link to hand out, so one of the two links is required
    // besides the id. The invitation itself is returned unchanged and does not pass through
    // `normalizeInvite`.
    confirm: (answer, asked) => {
      const { id, universalLink, deepLink } = fieldsOf(answer.invite);
      return isAskedProduction(answer, asked) && id && (universalLink || deepLink)
        ? { production: answer.production, invite: answer.invite, ...given('invitee', answer.invitee) }
        : undefined;
    },
    unconfirmed: 'The production API did not return a valid contribution invite.',
    failed: 'Unable to create the production contribution invite.',
  },
  listContributions: {
    refuse: needsProduction,
    // An unknown `system` becomes `undefined` instead of causing a refusal. `isRecording` is
    // renamed to `recording` and set only when it is exactly true, so false means no filter, not a
    // search for contributions that are not recording.
    send: (asked) => ({
      path: ofProduction(asked, '/contributions'),
      params: {
        system: oneOf(['varbinar', 'studio'], asked.system),
        recording: asked.isRecording === true || undefined,
      },
    }),
    // If `contributions` is not an array, the whole answer is unconfirmed. If single entries have
    // no id, only those entries go.
    confirm: (answer, asked) => {
      const { production, contributions, picturePublish } = answer;
      return isAskedProduction(answer, asked) && Array.isArray(contributions)
        ? { production, contributions: contributions.filter(hasId), ...given('picturePublish', picturePublish) }
        : undefined;
    },
    unconfirmed: 'The production API did not return a valid contribution list.',
    failed: 'Unable to load production contributions.',
  },
  setContributionTally: {
    refuse: firstRefusal(needsContribution, ({ tallyState }) =>
      oneOf(TALLY_STATES, tallyState) ? undefined : 'Tally state must be Idle, Preview, or Vero.',
    ),
    // The state can be sent untrimmed because `refuse` has already matched it exactly against the
    // known words.
    send: (asked) => ({
      method: 'PATCH',
      path: ofContribution(asked, 'tally'),
      body: { tallyState: asked.tallyState },
    }),
    confirm: contributed(({ tallyState }, asked) => tallyState === asked.tallyState),
    unconfirmed: 'The production API did not return a tally confirmation.',
    failed: 'Unable to update the production contribution tally.',
  },
  setContributionControls: {
    refuse: firstRefusal(needsContribution, ({ audioMuted, videoMuted }) => {
      // `undefined` means that a switch stays as it is, but `null` is refused. So `{ audioMuted:
      // true }` passes, while `{}` and `{ audioMuted: true, videoMuted: null }` do not.
      const isClear = [audioMuted, videoMuted].every((flag) => flag === undefined || typeof flag === 'boolean');
      const isGiven = audioMuted !== undefined || videoMuted !== undefined;
      return isClear && isGiven ? undefined : 'audioMuted or videoMuted must be a boolean.';
    }),
    // Missing values stay unchanged.
    send: (asked) => ({
      method: 'PATCH',
      path: ofContribution(asked, 'controls'),
      body: { audioMuted: asked.audioMuted, videoMuted: asked.videoMuted },
    }),
    // The wrapped check is called directly with the answer, so that `enforcement` can be added to
    // its result. If it fails, `confirmed` is `undefined` and is returned as such.
    confirm: (answer, asked) => {
      const confirmed = contributed(({ remoteAudioMuted = false, controls }, { audioMuted, videoMuted }) => {
        const { videoMuted: isHeld = false } = fieldsOf(controls);
        // Each asked value must equal the reported one or be `undefined`, meaning not asked. With
        // `{ audioMuted: true }` and a reported `remoteAudioMuted` of true, both tests pass. If
        // the service reports nothing, false is assumed, so unmuting is confirmed but muting is
        // not.
        return [remoteAudioMuted, undefined].includes(audioMuted) && [isHeld, undefined].includes(videoMuted);
      })(answer, asked);
      return confirmed && { ...confirmed, enforcement: answer.enforcement };
    },
    unconfirmed: 'The production API did not confirm the contribution controls.',
    failed: 'Unable to update contribution audio controls.',
  },
  revokeContribution: {
    refuse: needsContribution,
    send: (asked) => ({ method: 'POST', path: ofContribution(asked, 'revoke') }),
    confirm: contributed(({ status }) => status === 'revoked'),
    unconfirmed: 'The production API did not return a revoke confirmation.',
    failed: 'Unable to revoke the production contribution.',
  },
  setContributionAdmission: {
    refuse: firstRefusal(needsContribution, ({ status }) =>
      oneOf(ADMISSIONS, trimmed(status)) ? undefined : 'status must be approved or declined.',
    ),
    send: (asked) => {
      const status = trimmed(asked.status);
      // `declineFor` has a meaning only together with a decline. An approval that carries
      // 'webinar' is sent without it, and so is a decline with any other value.
      const isForWebinar = status === 'declined' && asked.declineFor === 'webinar';
      return {
        method: 'PATCH',
        path: ofContribution(asked, 'admission'),
        body: { status, declineFor: isForWebinar ? 'webinar' : undefined },
      };
    },
    confirm: contributed(({ admissionStatus }, { status }) => admissionStatus === trimmed(status)),
    unconfirmed: 'The production API did not return an admission confirmation.',
    failed: 'Unable to update the production contribution admission.',
  },
  listInvites: {
    refuse: needsProduction,
    send: (asked) => ({ path: ofProduction(asked, '/invites') }),
    confirm: (answer, asked) => {
      if (!isAskedProduction(answer, asked) || !Array.isArray(answer.invites)) return undefined;
      // `normalizeInvite` gives `undefined` for incomplete invitations and for those of another
      // production. The empty array in its place makes `flatMap` leave them out. The id is trimmed
      // here because the function compares it exactly.
      const invites = answer.invites.flatMap((invite) => normalizeInvite(invite, trimmed(asked.productionId)) ?? []);
      return { production: answer.production, invites };
    },
    unconfirmed: 'The production API did not return a valid invite list.',
    failed: 'Unable to load production contribution invites.',
  },
  revokeInvite: {
    refuse: needs('productionId and inviteId are required.', 'productionId', 'inviteId'),
    send: (asked) => ({ method: 'PATCH', path: ofProduction(asked, `/invites/${inPath(asked.inviteId)}/revoke`) }),
    confirm: (answer, asked) => {
      const invite = normalizeInvite(answer.invite, trimmed(asked.productionId));
      // If the invitation could not be read, `invite?.id` is `undefined` and the comparison fails,
      // so `invite.status` is read only when an invitation exists.
      const isRevoked = invite?.id === trimmed(asked.inviteId) && invite.status === 'revoked';
      return isAskedProduction(answer, asked) && isRevoked ? { production: answer.production, invite } : undefined;
    },
    unconfirmed: 'The production API did not confirm the invite revocation.',
    failed: 'Unable to revoke the production contribution invite.',
  },
  listBackstageMessages: {
    refuse: needsRoom,
    send: (asked) => ({ path: backstagePath(asked), params: { limit: asked.limit } }),
    // `production` is optional and is not compared, since a guest may have asked with a
    // contribution id alone. Messages that fail `isBackstageMessage` are left out one by one.
    confirm: ({ production, messages, page }) =>
      Array.isArray(messages)
        ? { ...given('production', production), messages: messages.filter(isBackstageMessage), ...given('page', page) }
        : undefined,
    unconfirmed: 'The production API did not return a valid backstage message list.',
    failed: 'Unable to load backstage messages.',
  },
  sendBackstageMessage: {
    refuse: firstRefusal(needsRoom, needs('Backstage message text is required.', 'text')),
    send: (asked) => ({ method: 'POST', path: backstagePath(asked), body: { body: trimmed(asked.text) } }),
    // The message may be wrapped in `message` or be the answer itself, and both forms must pass
    // the same check.
    confirm: (answer) => {
      const message = isRecord(answer.message) ? answer.message : answer;
      return isBackstageMessage(message) ? { ...given('production', answer.production), message } : undefined;
    },
    unconfirmed: 'The production API did not confirm the backstage message.',
    failed: 'Unable to send the backstage message.',
  },
  postVeroComments: {
    // The check runs the same conversion as `send`, so a batch in which no comment is valid is
    // refused instead of being sent as an empty list.
    refuse: (asked) =>
      isProductionId(asked) && veroCommentsOf(asked).length > 0 ? undefined : 'productionId and comments are required.',
    send: (asked) => ({
      method: 'POST',
      path: ofProduction(asked, '/vero-comments'),
      body: { comments: veroCommentsOf(asked) },
    }),
    // There is nothing to compare with, so the answer is accepted even without a count, and
    // `stored` is then 0.
    confirm: ({ stored = 0 }) => ({ stored }),
    unconfirmed: '',
    failed: 'Unable to pass on the live comments.',
  },
  setHostMic: {
    refuse: (asked) => (isProductionId(asked) ? undefined : 'productionId is required.'),
    // Anything other than exactly true is reported as not muted, including a missing value.
    send: (asked) => ({
      method: 'POST',
      path: ofProduction(asked, '/host-mic'),
      body: { micMuted: asked.micMuted === true },
    }),
    // The empty object counts as a confirmation, whereas `undefined` would not. What the service
    // answers is ignored.
    confirm: () => ({}),
    unconfirmed: '',
    failed: 'Unable to report the microphone.',
  },

  // The following requests are for a Studio that is a guest in somebody else's production.
  resolveInvite: {
    refuse: needs('inviteCode is required.', 'inviteCode'),
    // The invite code goes in the body, and the path names no production: the guest learns the
    // production's id from the answer.
    send: ({ inviteCode }) => ({
      method: 'POST',
      path: 'productions/invites/resolve',
      body: { inviteCode: trimmed(inviteCode) },
    }),
    // Only the production's id is required. `viewer` is reduced to one strict boolean, and
    // `supportedSources` becomes an empty list if it is not an array, so a page can loop over it
    // without a check.
    confirm: ({ production, owner, invite, viewer, supportedSources }) =>
      fieldsOf(production).id
        ? {
            production,
            owner,
            invite,
            viewer: { isOwner: fieldsOf(viewer).isOwner === true },
            supportedSources: Array.isArray(supportedSources) ? supportedSources : [],
          }
        : undefined,
    unconfirmed: 'The production API did not return a valid production.',
    failed: 'Unable to resolve the production invite.',
  },
  joinContribution: {
    refuse: firstRefusal(needs('inviteCode is required.', 'inviteCode'), ({ sourceType }) =>
      oneOf(['camera', 'screen'], sourceType)
        ? undefined
        : 'Studio contributors may publish only camera, screen, or composed Vero video over WHIP.',
    ),
    // A blank `label` or `deviceId` becomes `undefined`, and a longer one is cut to its limit.
    // `sourceType` needs no trimming, as `refuse` has matched it exactly.
    send: ({ inviteCode, sourceType, label, deviceId }, { registrationSource: client }) => ({
      method: 'POST',
      path: 'productions/contributions/join',
      body: {
        inviteCode: trimmed(inviteCode),
        sourceType,
        label: trimmed(label, LONGEST_LABEL) || undefined,
        deviceId: trimmed(deviceId, LONGEST_DEVICE_ID) || undefined,
        client,
      },
    }),
    confirm: ({ production, contribution, ingest }) => {
      const { protocol, whipUrl, authorization } = fieldsOf(ingest);
      // Publishing over WHIP needs both the address and the token, so an answer that lacks either
      // is unconfirmed even if the production and contribution are present. The protocol's case
      // does not matter: 'WHIP' and 'whip' both pass.
      const isComplete = textOf(protocol).toLowerCase() === 'whip' && whipUrl && fieldsOf(authorization).token;
      return isComplete && fieldsOf(production).id && fieldsOf(contribution).id
        ? { production, contribution, ingest }
        : undefined;
    },
    unconfirmed: 'The production API did not return complete contribution WHIP credentials.',
    failed: 'Unable to join the production.',
  },
  heartbeatContribution: {
    refuse: firstRefusal(needs('contributionId is required.', 'contributionId'), ({ status = 'vero' }) =>
      oneOf(HEARTBEATS, status) ? undefined : 'Invalid contribution heartbeat status.',
    ),
    // A status that is not given counts as 'vero' here and in `refuse`, so the two defaults must
    // stay the same. `metrics` is an object in any case, possibly an empty one.
    send: (asked) => ({
      method: 'POST',
      path: ofOwnContribution(asked, 'heartbeat'),
      body: { status: asked.status ?? 'vero', metrics: metricsOf(asked.metrics) },
    }),
    // The production is added only if the answer contains it as a record; its absence does not
    // undo the confirmation.
    confirm: (answer) => {
      const confirmed = ownContribution(answer);
      return confirmed && { ...confirmed, ...given('production', answer.production) };
    },
    unconfirmed: 'The production API did not confirm the contribution heartbeat.',
    failed: 'Unable to update the contribution heartbeat.',
  },
  disconnectContribution: {
    refuse: needs('contributionId is required.', 'contributionId'),
    send: (asked) => ({ method: 'POST', path: ofOwnContribution(asked, 'disconnect') }),
    confirm: ownContribution,
    unconfirmed: 'The production API did not confirm the contribution disconnect.',
    failed: 'Unable to disconnect the contribution.',
  },
} satisfies Record<string, ProductionRequest>;
