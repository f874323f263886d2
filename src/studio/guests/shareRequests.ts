import type { VarNeloBridge } from '../../../bridge/mainWindow';
import { createStore, patch, type Store, watch } from '../../store';
import { guestNameOf, isContributor, isGuestGone, isSharedScreen, type RelayRecord } from '../remote';
import type { StudioState } from '../runtime';
import type { WebinarDecisions } from './webinarDecisions';

const VALID_FOR_MS = 60_000;
const NOTICE = 'share:';

/** Somebody in a webinar wants to show their screen. */
export type ShareRequest = {
  key: string;
  relayId: string;
  name: string;
  pictureUrl: string | null;
  /** In the time of `performance.now()`. */
  expiresAtMs: number;
};

type Given = {
  store: Store<StudioState>;
  host: VarNeloBridge['admission'];
  setParticipantWebinar: WebinarDecisions['setParticipantWebinar'];
  chime: () => void;
  /** Makes room for screens on the stage of the webinar. */
  showScreens: () => void;
};

const keyOf = ({ id, shareRequestedAt }: RelayRecord): string => `${id}@${shareRequestedAt}`;
const isAsking = (relay: RelayRecord): boolean =>
  Boolean(relay.shareRequestedAt && relay.contributionId) &&
  isContributor(relay) &&
  !isSharedScreen(relay) &&
  !isGuestGone(relay);

/**
 * Asks the operator about one request at a time. A request ends after a minute without an answer, and can be repeated.
 */
export const createShareRequests = ({ store, host, setParticipantWebinar, chime, showScreens }: Given) => {
  const shown = createStore<{ request: ShareRequest | null }>({ request: null });
  const expiry = new Map<string, number>();
  const answered = new Set<string>();
  let timer: ReturnType<typeof setTimeout> | undefined;
  let hasLooked = false;

  const expiryOf = (relay: RelayRecord): number => {
    const key = keyOf(relay);
    // The minute starts when Studio hears of the request, because the clocks of two computers differ. For requests from
    // before the page was opened, only their own time is known.
    const age = hasLooked ? 0 : Math.max(0, Date.now() - Date.parse(relay.shareRequestedAt ?? ''));
    const known = expiry.get(key) ?? performance.now() + VALID_FOR_MS - age;
    expiry.set(key, known);
    return known;
  };

  const follow = () => {
    const { relays, absentGuests, isGuestListRead } = store.getState();
    const asking = relays.filter(isAsking);
    // Somebody who loses the connection for a moment has not asked again.
    const known = new Set([...relays, ...absentGuests].map(keyOf));
    for (const key of expiry.keys()) if (!known.has(key)) expiry.delete(key);
    for (const key of answered) if (!expiry.has(key)) answered.delete(key);
    const [next] = asking
      .map((relay) => ({ relay, key: keyOf(relay), expiresAtMs: expiryOf(relay) }))
      .filter(({ key, expiresAtMs }) => expiresAtMs > performance.now() && !answered.has(key))
      .sort((a, b) => a.expiresAtMs - b.expiresAtMs);
    hasLooked = isGuestListRead;
    clearTimeout(timer);
    if (next) timer = setTimeout(follow, next.expiresAtMs - performance.now());
    if (next?.key === shown.getState().request?.key) return;
    if (!next) return patch(shown, { request: null });

    const { relay, key, expiresAtMs } = next;
    const name = guestNameOf(relay).trim() || 'A participant';
    patch(shown, {
      request: { key, relayId: relay.id, name, pictureUrl: relay.guestPictureUrl ?? null, expiresAtMs },
    });
    chime();
    const ids = [NOTICE + relay.id];
    const title = `${name} wants to share their screen`;
    const buttons = [
      { label: 'Decline', action: 'decline' as const, ids, style: 'critical' as const },
      { label: 'Allow', action: 'approve' as const, ids, style: 'success' as const },
    ];
    host?.notify?.({ ids, title, body: 'Allow it to put their screen on the stage.', buttons }).catch(() => {});
  };

  const answer = (relayId: string, isAllowed: boolean) => {
    const { request } = shown.getState();
    if (request?.relayId !== relayId) return;
    answered.add(request.key);
    follow();
    if (isAllowed) showScreens();
    // The list of people shows a failure, and the guest may ask again.
    setParticipantWebinar(relayId, { answerShare: isAllowed }).catch(() => {});
  };
  const stops = [
    watch(store, ({ relays }) => relays, follow),
    host?.onAction?.(({ action, ids }) => {
      for (const id of ids) if (id.startsWith(NOTICE)) answer(id.slice(NOTICE.length), action === 'approve');
    }),
  ];
  follow();

  return {
    store: shown,
    answer,
    dispose: () => {
      clearTimeout(timer);
      for (const stop of stops) stop?.();
    },
  };
};
