import { type GuestRelay, isRemotePreviewReady, type RelayRecord, remotePreviewStatusText } from './relay';
import { relayMediaChanged } from './relayRecords';
import { isRemotePicturePaused } from './remoteLayers';

type Field = keyof GuestRelay;
type Decision = { isSaving: (relay: GuestRelay) => unknown; confirmedAt: Field; fields: Field[]; error?: Field };

/**
 * What the operator decides about a guest, by the fields that it sets. While a decision is on its way, and in every
 * list that was asked for before it was confirmed, the service's word is older than the Studio's.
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
    fields: [
      ...(['webinarRole', 'webinarPermissions', 'handRaisedAt', 'shareRequestedAt', 'webinarConfirmedAt'] as const),
    ],
    error: 'webinarError',
  },
];
/** What the service knows nothing of. */
const LOCAL: Field[] = [
  ...(['admissionStatusSaving', 'admissionError', 'audioControlSaving', 'audioControlError'] as const),
  ...(['removalError', 'isCameraHeld', 'webinarSaving', 'webinarError', 'hasMicSlot'] as const),
  ...(['videoFlowing', 'videoFlowingAt', 'isPictureLost', 'videoWidth', 'videoHeight', 'tallyError'] as const),
  ...(['isInSpotlight', 'isHeard'] as const),
];

const pick = (relay: GuestRelay, fields: readonly Field[]): Partial<GuestRelay> =>
  Object.fromEntries(fields.flatMap((field) => (relay[field] === undefined ? [] : [[field, relay[field]]])));

/** A preview that runs goes on, and one that has failed stays so until something about it is new. */
const previewState = (local: GuestRelay, server: RelayRecord): Partial<GuestRelay> => {
  if (!isRemotePreviewReady(server))
    return { subscribeError: server.subscribeError ?? remotePreviewStatusText(server) ?? '' };
  if (local.subscribeStatus === 'connected') return { subscribeStatus: 'connected' };
  return local.subscribeStatus === 'error' && !relayMediaChanged(local, server)
    ? pick(local, ['subscribeStatus', 'subscribeError'])
    : {};
};

/** The record that the Studio holds, with what the service has said since `askedAt`. */
export const mergeServerRelay = (
  local: RelayRecord | undefined,
  server: RelayRecord,
  askedAt = performance.now(),
): RelayRecord => {
  if (!local) return server;
  const isHeld = ({ isSaving, confirmedAt }: Decision) => isSaving(local) || Number(local[confirmedAt] ?? 0) > askedAt;
  const held = DECISIONS.filter(isHeld).flatMap(({ fields }) => fields);
  const isNews = (field: Field) =>
    server[field] !== undefined && JSON.stringify(server[field]) !== JSON.stringify(local[field]);
  // An answer that did not come was reported as a failure, and the list shows that it was none.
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
    // The operator may have given another name.
    name: local.name || server.name,
    guestName: local.guestName || server.guestName || server.name,
    guestPictureUrl: server.guestPictureUrl ?? local.guestPictureUrl ?? null,
    guestProfile: server.guestProfile ?? local.guestProfile ?? null,
  };
};
