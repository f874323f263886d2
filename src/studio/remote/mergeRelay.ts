import {
  type GuestRecord,
  type GuestRelay,
  isRemotePreviewReady,
  type RelayRecord,
  remotePreviewStatusText,
} from './relay';
import { relayMediaChanged } from './relayRecords';
import { isRemotePicturePaused } from './remoteLayers';

type Field = keyof GuestRecord;
type Decision = { isSaving: (relay: GuestRelay) => unknown; confirmedAt: Field; fields: Field[]; error?: Field };

/**
 * The operator's decisions about a guest, with the fields that each one sets. These fields keep Studio's values while
 * the decision is under way, and against every list that was requested before it was confirmed.
 */
const DECISIONS: Decision[] = [
  {
    isSaving: ({ admissionStatusSaving }) => admissionStatusSaving,
    confirmedAt: 'admissionConfirmedAt',
    fields: ['admissionStatus', 'admissionConfirmedAt'],
    error: 'admissionError',
  },
  {
    isSaving: ({ audioControlSaving }) => audioControlSaving,
    confirmedAt: 'audioControlConfirmedAt',
    fields: ['remoteAudioMuted', 'remoteVideoMuted', 'audioControlConfirmedAt'],
    error: 'audioControlError',
  },
  {
    isSaving: ({ tallyStatus }) => tallyStatus === 'saving',
    confirmedAt: 'tallyConfirmedAt',
    fields: ['stage', 'tallyState', 'enabled', 'tallyStatus', 'tallyPendingStage', 'tallyConfirmedAt'],
  },
  {
    isSaving: ({ webinarSaving }) => webinarSaving,
    confirmedAt: 'webinarConfirmedAt',
    fields: ['webinarRole', 'webinarPermissions', 'handRaisedAt', 'shareRequestedAt', 'webinarConfirmedAt'],
    error: 'webinarError',
  },
];
/** Fields that the service does not know. */
const LOCAL: Field[] = [
  'admissionStatusSaving',
  'admissionError',
  'isLetInHere',
  'audioControlSaving',
  'audioControlError',
  'removalError',
  'isCameraHeld',
  'webinarSaving',
  'webinarError',
  'hasMicSlot',
  'videoFlowing',
  'videoFlowingAt',
  'isPictureLost',
  'videoWidth',
  'videoHeight',
  'tallyError',
  'isInSpotlight',
  'isHeard',
];

const pick = (relay: GuestRelay, fields: readonly Field[]): Partial<GuestRecord> =>
  Object.fromEntries(fields.flatMap((field) => (relay[field] === undefined ? [] : [[field, relay[field]]])));

/** A running preview stays connected. A failed one stays failed until something about the guest's media changes. */
const previewState = (local: GuestRelay, server: GuestRecord): Partial<GuestRecord> => {
  if (!isRemotePreviewReady(server))
    return { subscribeError: server.subscribeError ?? remotePreviewStatusText(server) ?? '' };
  if (local.subscribeStatus === 'connected') return { subscribeStatus: 'connected' };
  return local.subscribeStatus === 'error' && !relayMediaChanged(local, server)
    ? pick(local, ['subscribeStatus', 'subscribeError'])
    : {};
};

/** Combines the relay that Studio holds with the one from a list that was requested at `askedAt`. */
export const mergeServerRelay = (
  local: RelayRecord | undefined,
  server: GuestRecord,
  askedAt = performance.now(),
): GuestRecord => {
  if (!local) return server;
  const isHeld = ({ isSaving, confirmedAt }: Decision) => isSaving(local) || Number(local[confirmedAt] ?? 0) > askedAt;
  const held = DECISIONS.filter(isHeld).flatMap(({ fields }) => fields);
  const isNews = (field: Field) =>
    server[field] !== undefined && JSON.stringify(server[field]) !== JSON.stringify(local[field]);
  // We reported a failure because no answer came. The list shows that it worked.
  const outdated = DECISIONS.filter((decision) => !isHeld(decision) && decision.fields.some(isNews)).map(
    ({ error }) => error,
  );
  const pausesPictureWhenOff = isRemotePicturePaused(local, server.contributorVideoMuted === true, Date.now());
  return {
    ...server,
    ...pick(
      local,
      LOCAL.filter((field) => !outdated.includes(field)),
    ),
    ...pick(local, held),
    ...previewState(local, server),
    ...(pausesPictureWhenOff !== undefined && { pausesPictureWhenOff }),
    guestPictureUrl: server.guestPictureUrl ?? local.guestPictureUrl ?? null,
    guestProfile: server.guestProfile ?? local.guestProfile ?? null,
  };
};
