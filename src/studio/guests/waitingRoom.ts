import type { VarNeloBridge } from '../../../bridge/mainWindow';
import { createStore, patch, type Store, watchFields } from '../../store';
import { guestNameOf, keepUnchanged, partOf, type RelayRecord } from '../remote';
import { isAtWork, isInAnothersShow, type Notices, type StudioState } from '../runtime';
import type { Sound } from '../sound';
import type { GuestDecisions } from './guestDecisions';
import { leadsProduction } from './state';
import { buildAdmissionNotice, isPresentGuest, listWaitingGuests, type WaitingGuest } from './waitingGuests';

const REPEAT_NOTICE_MS = 15_000;
/** Many people come to a webinar, one after the other. */
const NAME_NEWCOMERS_MS = 60_000;
/** Whoever is back within this time, perhaps after loading their page again, is no newcomer. */
const RETURNS_WITHIN_MS = 60_000;
type Given = {
  store: Store<StudioState>;
  host: VarNeloBridge['admission'];
  setGuestAdmission: GuestDecisions['setGuestAdmission'];
  chime: () => void;
  isRoomClosed: Sound['isRoomClosed'];
  notices: Pick<Notices, 'showNoticeModal'>;
};

/** Announces people who want to join: by a sound, a desktop notification and a question in Studio. */
export const createWaitingRoom = ({ store, host, setGuestAdmission, chime, isRoomClosed, notices }: Given) => {
  /** The guest whom Studio asks about. Others follow, except those whom the operator keeps waiting. */
  const room = createStore<{ guest: WaitingGuest | null }>({ guest: null });
  /** Leaves out the people of a webinar that another Studio holds: it asks about them. */
  const relaysHere = () => store.getState().relays.filter((relay) => partOf(relay, store.getState()) !== 'elsewhere');
  let kept = new Set<string>();
  let present = new Set(
    relaysHere()
      .filter(isPresentGuest)
      .map(({ id }) => id),
  );
  const leftAt = new Map<string, number>();
  /** False until the first list has been read: the guests in it did not just arrive. */
  let hasLooked = false;
  let isWaiting = false;
  let told = '[]';
  let repeating: ReturnType<typeof setInterval> | undefined;
  let naming: ReturnType<typeof setInterval> | undefined;
  /** Those about whom the last notification was. */
  let named = new Set<string>();

  /** In somebody else's show, Studio asks about nobody. */
  const isAway = () => isInAnothersShow(store.getState());
  /** Leaves out guests whose answer is being sent. */
  const unanswered = () => (isAway() ? [] : listWaitingGuests(relaysHere()).filter(({ isSaving }) => !isSaving));
  const isInWebinar = () => store.getState().system === 'varbinar';
  const notify = (waiting = unanswered()) => {
    named = new Set(waiting.map(({ id }) => id));
    const notice = buildAdmissionNotice(waiting, isInWebinar() ? 'webinar' : 'broadcast');
    if (notice) host?.notify?.(notice).catch(() => {});
  };
  /** Not about people whom the operator keeps waiting. */
  const remind = () => !isInWebinar() && unanswered().some(({ id }) => !kept.has(id)) && notify();
  /** Newcomers are first, because a notification has room for three names. */
  const nameNewcomers = () => {
    const waiting = unanswered();
    const newcomers = waiting.filter(({ id }) => !named.has(id));
    if (isInWebinar() && newcomers.length > 0) notify([...newcomers, ...waiting.filter(({ id }) => named.has(id))]);
  };
  const announce = () => {
    const about = JSON.stringify(unanswered().map(({ id, name, error }) => [id, name, error]));
    if (about === told) return;
    told = about;
    clearInterval(repeating);
    if (about === '[]') {
      clearInterval(naming);
      naming = undefined;
      host?.clear?.().catch(() => {});
    } else if (isInWebinar()) {
      // This clock goes on while more people come.
      naming ??= setInterval(nameNewcomers, NAME_NEWCOMERS_MS);
    } else {
      notify();
      repeating = setInterval(remind, REPEAT_NOTICE_MS);
    }
  };

  /** Nobody was asked about them, and a closed session may be under way. */
  const tellWhoHears = (newcomers: readonly RelayRecord[]) => {
    const state = store.getState();
    if (!isAtWork(state) || !isRoomClosed() || state.system === 'varbinar' || !leadsProduction(state)) return;
    for (const relay of newcomers.filter(({ autoApproved }) => autoApproved))
      notices.showNoticeModal({
        title: `${guestNameOf(relay) || 'A guest'} has joined without approval`,
        text: 'Viewers do not hear your room now, but guests hear each other and your open microphones. If this one should not, remove them in the guest room.',
      });
  };

  const follow = () => {
    const { system, isGuestListRead } = store.getState();
    const relays = relaysHere();
    const before = present;
    // A guest whose line is away for a moment is no newcomer when it is back.
    present = new Set(relays.filter((relay) => isPresentGuest(relay) || before.has(relay.id)).map(({ id }) => id));
    const now = performance.now();
    for (const id of before) if (!present.has(id)) leftAt.set(id, now);
    const isBack = (id: string) => now - (leftAt.get(id) ?? Number.NEGATIVE_INFINITY) < RETURNS_WITHIN_MS;
    const isNew = ({ id }: RelayRecord) => present.has(id) && !before.has(id) && !isBack(id);
    const newcomers = hasLooked && !isAway() ? relays.filter(isNew) : [];
    const hasNewcomer = newcomers.length > 0;

    hasLooked = isGuestListRead;

    const waiting = listWaitingGuests(relays);
    const isFirst = waiting.length > 0 && !isWaiting;
    isWaiting = waiting.length > 0;
    kept = new Set([...kept].filter((id) => waiting.some((guest) => guest.id === id)));
    // In a webinar, people are admitted from its own list: one question after the other would cover the show.
    const asking = system === 'varbinar' || isAway() ? [] : waiting.filter(({ id }) => !kept.has(id));
    const { guest } = room.getState();
    // Whoever loads their page again at the door is listed where they were before, and must not jump the queue.
    const next = asking.find(({ id }) => id === guest?.id) ?? asking[0];
    patch(room, { guest: next ? keepUnchanged(guest ?? undefined, next) : null });
    // Many come to a webinar, so only the first who has to wait for the host rings.
    const rings = system === 'varbinar' ? hasNewcomer && isFirst : hasNewcomer || (next && next.id !== guest?.id);
    if (rings) chime();
    tellWhoHears(newcomers);
    announce();
    if (isFirst && isInWebinar()) notify();
  };
  const answer = async ({ action, ids }: { action: 'approve' | 'decline'; ids: string[] }) => {
    const status = action === 'approve' ? 'approved' : 'declined';
    // After a failure, the guest is announced again, with the reason.
    const answered = unanswered().filter(({ id }) => ids.includes(id));
    await Promise.allSettled(answered.map(({ id }) => setGuestAdmission(id, status)));
    // The answer has closed the notification, and the host may not see the webinar's list.
    if (isInWebinar()) notify();
  };
  const stops = [
    watchFields(store, ['relays', 'system', 'remoteProduction', 'contributorSession', 'isGuestListRead'], follow),
    host?.onAction?.(answer),
  ];
  follow();

  return {
    store: room,
    keepWaiting: (relayId: string) => {
      kept.add(relayId);
      follow();
    },
    dispose: () => {
      for (const stop of stops) stop?.();
      clearInterval(repeating);
      clearInterval(naming);
      if (told !== '[]') host?.clear?.().catch(() => {});
    },
  };
};
