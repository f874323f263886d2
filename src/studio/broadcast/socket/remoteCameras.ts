/*
 * Keeps the list of remote cameras in step with what the media server reports about phones. Each
 * event name maps to default field changes and a log line; `hearRemoteCamera` finds the id in the
 * payload, `withCamera` updates or adds the matching record, and the new list is stored together
 * with its audio channels. The table also supplies the type and the list of event names, so a new
 * event needs only an entry there.
 */
import { type Fields, fieldsOf, firstText } from '../../../../bridge/reading';
import { type GuestRecord, type RelayRecord, withFields } from '../../remote';
import { patch } from '../../runtime';
import { reconcileGuestAudioChannels } from '../../sound';
import type { StudioAccess } from '../studioAccess';

type Change = Partial<Pick<GuestRecord, 'status' | 'enabled' | 'stage'>>;

/** What the media server reports of a phone that sends its camera without an invitation, with the line for the log. */
const EVENTS = {
  'remote-camera-slot-created': [{ status: 'waiting' }, 'slot created event received'],
  'remote-camera-guest-opened-link': [{ status: 'connected' }, 'guest opened remote camera link'],
  'remote-camera-permission-granted': [{ status: 'connected' }, 'guest granted camera/microphone permission'],
  'remote-camera-connected': [{ status: 'connected' }, 'phone camera connected'],
  'remote-camera-live': [{ status: 'receiving', enabled: true }, 'phone camera is live'],
  'remote-camera-preview-ready': [{ status: 'ready' }, 'phone preview is ready'],
  'remote-camera-ended': [{ status: 'ended', enabled: false, stage: 'hidden' }, 'phone camera ended'],
  'remote-camera-disconnected': [{ status: 'offline', enabled: false }, 'phone camera disconnected'],
  'remote-camera-error': [{ status: 'error' }, 'phone camera error'],
} as const satisfies Record<string, readonly [Change, string]>;
export type RemoteCameraEvent = keyof typeof EVENTS;
/**
 * `Object.keys` is typed as plain strings, hence the cast.
 */
export const REMOTE_CAMERA_EVENTS = Object.keys(EVENTS) as RemoteCameraEvent[];

const STATUSES = ['waiting', 'connected', 'receiving', 'ready', 'offline', 'ended', 'error'];

const withCamera = (relays: readonly RelayRecord[], id: string, told: Fields, change: Change): RelayRecord[] => {
  // A known status in the payload wins over the event's own. For `remote-camera-live`, a payload
  // status of `ready` gives `ready`, while an unlisted one such as `paused` gives `receiving`.
  const status = STATUSES.find((known) => known === told.status) ?? change.status ?? 'connected';
  const previewUrl = firstText(told.previewUrl);
  const playbackUrl = firstText(told.playbackUrl);
  // An address missing from the payload adds no key, so an event without one does not blank the
  // field.
  const fields = { ...change, status, ...(previewUrl && { previewUrl }), ...(playbackUrl && { playbackUrl }) };
  const isMeant = (relay: RelayRecord) => relay.slotId === id || relay.id === id;
  // A record counts as the same camera if either id matches, and then no second one is added.
  if (relays.some(isMeant)) return relays.map((relay) => (isMeant(relay) ? withFields(relay, fields) : relay));
  // The operator may have removed it before it left.
  if (change.enabled === false) return [...relays];
  const name = firstText(told.guestName, told.name) || 'Remote Camera';
  const camera = { id, slotId: id, name, guestName: name, sourceType: 'mobile-device' } as const;
  // `fields` comes last so that the event's values override the defaults `preview` and `enabled`.
  // New cameras go to the front.
  return [{ ...camera, stage: 'preview', enabled: true, ...fields }, ...relays];
};

/** Makes or changes the guest that the event is about. */
export const hearRemoteCamera = (
  { store, addLog }: Pick<StudioAccess, 'store' | 'addLog'>,
  event: RemoteCameraEvent,
  payload: unknown,
): void => {
  const told = fieldsOf(payload);
  const id = firstText(told.slotId, told.id, told.relayId);
  // Without an id no record can be matched, so the event is dropped without a log line.
  if (!id) return;
  const [change, line] = EVENTS[event];
  const relays = withCamera(store.getState().relays, id, told, change);
  // The channels are worked out from the new list and the state before it, then stored in the same
  // patch, so the store does not hold a list without its matching channels.
  patch(store, { relays, ...reconcileGuestAudioChannels(relays, store.getState()) });
  addLog(`[remote] ${line}${event === 'remote-camera-error' ? `: ${firstText(told.message) || 'unknown error'}` : ''}`);
};
