/*
 * Cuts the answers of the API down to the fields that a reader may rely on. The tables use the
 * method and the route pattern as keys, and their shapes nest in the same way as the records they
 * describe. Cutting goes from the inside out: a field's own value is cut first, and what is left
 * of it decides whether the field stays. New records are built on the way, so the given answer is
 * not changed. DECIDED holds functions because the answer about controls depends on what the call
 * has asked for.
 */
import type { Call } from '../http/routes';

/**
 * What is left of an answer: a value in any case, a value that is neither empty nor false nor 0, or the fields of a
 * record and of each record in a list.
 */
export type Shape = 'always' | 'if set' | { readonly [field: string]: Shape };

/**
 * Turns "id title" with the shape "always" into a record in which both id and title are "always".
 * A space at the start or the end of the names would add a field with an empty name.
 */
const named = (names: string, shape: Shape) => Object.fromEntries(names.split(/\s+/).map((name) => [name, shape]));
const always = (names: string) => named(names, 'always');
const ifSet = (names: string) => named(names, 'if set');

/**
 * The tokens stay even if they are empty. A flag such as isNewUser disappears when it is false, so
 * a reader has to take a missing flag as false.
 */
const SIGNED_IN = {
  ...always('accessToken refreshToken'),
  ...ifSet('isRegister isNewUser email verificationRequired verificationChannel pendingEmail'),
};
const LAYOUT = ifSet('layout updatedAt');
/**
 * An empty allow or blocked list is left out here, because "if set" treats it as nothing. Only a
 * list with a record shape of its own stays when it is empty.
 */
const INVITE_SETTINGS = { settings: { ...always('mode'), ...ifSet('allow blocked autoJoinOwnVero') } };

/**
 * The webinar's switches are "always", so false stays visible. If a production has no webinar at
 * all, the whole field is missing instead of being filled with defaults.
 */
const PRODUCTION = {
  ...always('id title status'),
  webinar: {
    ...always('enabled state waitingRoom joinMuted attendeesCanUnmute attendeesCanCamera micsLocked'),
    ...always('everyoneOnStage audienceSeesVero'),
    ...ifSet('openedAt scheduledFor durationMinutes'),
  },
};
/**
 * Its controls contain only "if set" fields. With audioMuted false, videoMuted false and revision
 * 3, just the revision is left; with revision 0, nothing is left and controls itself goes. A
 * reader must not expect that record to exist.
 */
const CONTRIBUTION = {
  ...always('id productionId userId label createdAt sourceType status admissionStatus tallyState'),
  ...ifSet('webClient ownerDevice endedReason lastSeenAt metrics autoApproved askedAgain videoMuted mirrored'),
  ...ifSet('remoteAudioMuted contributorPictureUrl contributorProfile sharing sharePreview'),
  ...ifSet('webinarRole handRaisedAt shareRequestedAt micOpen'),
  controls: ifSet('audioMuted videoMuted revision'),
  permissions: ifSet('canUnmute canCamera canShare'),
  preview: ifSet('whepPreviewUrl previewUrl playbackUrl streamKey authorization iceServers returnFeed'),
};
/** What a guest's own Studio reads about itself. */
const OWN_CONTRIBUTION = {
  ...always('id status tallyState'),
  ...ifSet('endedReason remoteAudioMuted'),
  controls: ifSet('audioMuted'),
};
const INVITE = {
  ...always('id name role status expiresAt maxUses useCount'),
  ...ifSet('requireVarNeloAuth allowBackstageChat'),
};
/**
 * Only the answer that creates an invite has to contain the code and the links. The listed form
 * does not name them, so a reader has to keep them from the creation.
 */
const NEW_INVITE = { ...INVITE, ...always('code universalLink deepLink') };
const LISTED_INVITE = {
  ...INVITE,
  ...always('productionId createdAt'),
  ...ifSet('revokedAt'),
  invitee: { ...always('userId response'), ...ifSet('respondBy respondedAt reason') },
};
/**
 * Serves for one webinar and for the list of them alike, because a record shape is applied to each
 * entry of a list.
 */
const PLANNED_WEBINAR = { production: PRODUCTION, link: always('code universalLink deepLink') };
const BACKSTAGE_MESSAGE = {
  ...always('id productionId body createdAt'),
  sender: { ...always('userId role name'), ...ifSet('contributionId') },
};
/**
 * The reactions are a list of records, so a message without any still has an empty list.
 */
const ROOM_MESSAGE = {
  ...always('id createdAt body'),
  sender: { ...always('userId name role'), ...ifSet('pictureUrl') },
  reactions: always('reaction by count'),
};
/**
 * A question without votes keeps its upvotes of 0, as "always" only drops undefined.
 */
const QUESTION = { ...always('id body upvotes status'), asker: always('name') };

/**
 * The full answer to a decision about a guest. DECIDED has a narrower guest for the same routes,
 * so a route that is added or renamed has to match in both tables.
 */
const DECISION = { production: PRODUCTION, contribution: CONTRIBUTION };
const DESTINATION = always('destinationId status publishing');
/**
 * Three calls answer with exactly these fields. The activation spreads them and adds its
 * destinations, so a field that is added here reaches all four.
 */
const ENCODER_INPUT = {
  ...always('streamId ingestServerUrl streamKey keyVersion previewUrl previewAuthorization inputStatus'),
  ...ifSet('inputReady shortUserToken outputUrl'),
};

/** The fields of each answer. All others may be missing in another service. An answer that is not here stays whole. */
export const ANSWERS: Readonly<Record<string, Shape>> = {
  'POST auth/login': SIGNED_IN,
  'POST auth/refresh': SIGNED_IN,
  'POST auth/register': SIGNED_IN,
  'POST auth/check-is-register': SIGNED_IN,
  'POST auth/verify-otp-code': SIGNED_IN,
  'POST subscription/refresh-data': SIGNED_IN,
  'PUT users/handle': SIGNED_IN,
  'PUT users/updatePhone': SIGNED_IN,
  'PUT users/update/:userId': SIGNED_IN,
  'GET users/studio-workspace-layout': LAYOUT,
  'PUT users/studio-workspace-layout': LAYOUT,
  'GET users/invite-settings': INVITE_SETTINGS,
  'PUT users/invite-settings': INVITE_SETTINGS,
  'PUT users/invite-settings/own-live': INVITE_SETTINGS,
  'POST users/invite-settings/allow': INVITE_SETTINGS,

  'POST productions': { production: PRODUCTION },
  'POST productions/:productionId/end': {
    production: PRODUCTION,
    ...ifSet('terminatedContributions enforcement'),
  },
  'GET productions/:productionId/invites': { production: PRODUCTION, invites: LISTED_INVITE },
  'POST productions/:productionId/invites': {
    production: PRODUCTION,
    invite: NEW_INVITE,
    invitee: ifSet('name nickname'),
  },
  'PATCH productions/:productionId/invites/:inviteId/revoke': { production: PRODUCTION, invite: LISTED_INVITE },
  'GET productions/:productionId/contributions': {
    production: PRODUCTION,
    contributions: CONTRIBUTION,
  },
  'PATCH productions/:productionId/contributions/:contributionId/admission': DECISION,
  'PATCH productions/:productionId/contributions/:contributionId/tally': DECISION,
  'PATCH productions/:productionId/contributions/:contributionId/controls': { ...DECISION, ...ifSet('enforcement') },
  'PATCH productions/:productionId/contributions/:contributionId/webinar': DECISION,
  'POST productions/:productionId/contributions/:contributionId/revoke': DECISION,
  'GET productions/:productionId/backstage/messages': { messages: BACKSTAGE_MESSAGE, page: 'if set' },
  'POST productions/:productionId/backstage/messages': { message: BACKSTAGE_MESSAGE },

  'POST productions/webinars': PLANNED_WEBINAR,
  'GET productions/webinars': { webinars: PLANNED_WEBINAR },
  'PATCH productions/:productionId/webinar/schedule': PLANNED_WEBINAR,
  'PATCH productions/:productionId/webinar': { production: PRODUCTION },
  'GET productions/:productionId/webinar/chat': { messages: ROOM_MESSAGE },
  'POST productions/:productionId/webinar/chat': { message: ROOM_MESSAGE },
  'GET productions/:productionId/webinar/questions': { questions: QUESTION },
  'PATCH productions/:productionId/webinar/questions/:questionId': { question: QUESTION },

  'POST productions/invites/resolve': {
    production: PRODUCTION,
    owner: ifSet('id name'),
    invite: ifSet('name role webinarRole'),
    viewer: ifSet('isOwner'),
    ...ifSet('supportedSources'),
  },
  'POST productions/contributions/join': {
    production: PRODUCTION,
    contribution: OWN_CONTRIBUTION,
    ingest: { ...always('protocol whipUrl authorization'), ...ifSet('iceServers video audio') },
  },
  'POST productions/contributions/:contributionId/heartbeat': { contribution: OWN_CONTRIBUTION },
  'POST productions/contributions/:contributionId/disconnect': { contribution: OWN_CONTRIBUTION },
  'GET productions/contributions/:contributionId/backstage/messages': { messages: BACKSTAGE_MESSAGE, page: 'if set' },
  'POST productions/contributions/:contributionId/backstage/messages': { message: BACKSTAGE_MESSAGE },
  'GET productions/invitations/pending': {
    invitations: {
      ...always('id respondBy'),
      production: always('id title'),
      owner: always('id name'),
      ...ifSet('ownVero autoJoin'),
    },
  },

  'POST webrtc/owner-ingest': {
    ...always('streamId'),
    ...ifSet('shortUserToken'),
    ingest: { ...always('whipUrl authorization'), ...ifSet('iceServers video audio') },
  },
  'GET rtmp/active-live': {
    ...ifSet('isVero streamId title startedAt broadcastSource whepPreviewUrl authorization iceServers'),
    destinations: DESTINATION,
  },
  'POST rtmp/sync-destinations': { destinations: DESTINATION },
  'POST rtmp/end-stream': ifSet('streamId ended alreadyEnded'),
  'POST rtmp/create-rtmp-server': ENCODER_INPUT,
  'POST rtmp/third-party-status': ENCODER_INPUT,
  'POST rtmp/regenerate-stream-key': ENCODER_INPUT,
  'POST rtmp/activate-third-party': { ...ENCODER_INPUT, ...ifSet('activated'), destinations: DESTINATION },
};

/** The guest in the answer to a decision, if it names only what was decided. */
export const DECIDED: Readonly<Record<string, (call: Call) => Shape>> = {
  'PATCH productions/:productionId/contributions/:contributionId/admission': () => ({
    ...always('id admissionStatus'),
    preview: always('streamKey'),
  }),
  'PATCH productions/:productionId/contributions/:contributionId/tally': () => always('id tallyState'),
  'PATCH productions/:productionId/contributions/:contributionId/controls': ({ body }) => ({
    ...always('id'),
    ...('audioMuted' in body && always('remoteAudioMuted')),
    ...('videoMuted' in body && { controls: always('videoMuted') }),
  }),
  'PATCH productions/:productionId/contributions/:contributionId/webinar': () => ({
    ...always('id'),
    ...ifSet('webinarRole permissions handRaisedAt shareRequestedAt'),
  }),
  'POST productions/:productionId/contributions/:contributionId/revoke': () => always('id status'),
};

/**
 * True for undefined, null, false, 0, an empty string, an empty list and a record without fields.
 */
const isNothing = (value: unknown): boolean => !value || (typeof value === 'object' && Object.keys(value).length === 0);

/** An empty list of records is still a list. */
const isKept = (shape: Shape, value: unknown): boolean =>
  value !== undefined &&
  (shape === 'always' || (typeof shape === 'object' && Array.isArray(value)) || !isNothing(value));

/** Leaves out everything that the shape does not name. */
export const barest = (shape: Shape, value: unknown): unknown => {
  // A shape that is a word keeps the value whole, so an authorization record under "if set" is not
  // cut inside. A value that is no object also passes unchanged, even where the shape expects a
  // record; isKept then decides about it.
  if (typeof shape === 'string' || typeof value !== 'object' || value === null) return value;
  // Entries are cut but never removed. A record that loses all its fields stays in the list as an
  // empty one, so the length and the order remain.
  if (Array.isArray(value)) return value.map((one) => barest(shape, one));
  // Goes through the names in the shape and not those in the value. That is why an unnamed field
  // cannot slip through, and why the result has the order of the shape.
  const fields = Object.entries(shape).flatMap(([name, inner]) => {
    // Cut before isKept looks at it. Controls with only audioMuted false become an empty record
    // here and are then left out, while a check of the uncut value would have kept them.
    const field = barest(inner, (value as Record<string, unknown>)[name]);
    // The pair sits in a second list because flatMap removes one level; an empty list adds no
    // field.
    return isKept(inner, field) ? [[name, field]] : [];
  });
  return Object.fromEntries(fields);
};
