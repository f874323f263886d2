import type { ContributionRecord, ListedInvite, ProductionRecord } from '../../../bridge/guests/production';
import { patch, type Store } from '../../store';
import {
  asKnownHere,
  contributionToRelay,
  type EncoderRecord,
  type GuestRecord,
  type GuestRelay,
  isInviteSlot,
  mergeServerRelay,
  type RelayRecord,
  withAnswer,
  withFields,
} from '../remote';
import { isInAnothersShow, type Notices, type StudioState } from '../runtime';
import { reconcileGuestAudioChannels } from '../sound';
import { isHalfKnown, named, withFreshList } from './freshList';
import { invitationNotices } from './invitationNotices';
import type { InviteLinksStore } from './inviteLinks';
import { oneMore } from './oneMore';
import { type AskProduction, wordsOf } from './productionCalls';
import { isOpenProduction, isProductionOpen, productionAfter } from './state';

/** A list may be as old as this when it is asked for: some services take a moment to list what they have confirmed. */
const LISTS_LAG_MS = 3000;

type Given = {
  store: Store<StudioState>;
  ask: AskProduction;
  links: InviteLinksStore;
  /** The origin of the media server, which serves the previews of guests. */
  mediaOrigin: string;
  notices: Pick<Notices, 'showNoticeModal'>;
  addLog: (line: string) => void;
};

/**
 * The guests and invitations of Studio's production. Every change to `state.relays` that concerns them goes through
 * here.
 */
export const createGuestList = ({ store, ask, links, mediaOrigin, notices, addLog }: Given) => {
  const toldInvitations = new Set<string>();
  const toldPictures = new Set<string>();
  const removed = new Map<string, number>();
  /**
   * What the service has last said about each guest, in a list or in its answers. `decided` is what it has confirmed, the
   * last time at `at`.
   */
  let records = new Map<string, { record: ContributionRecord; decided: Partial<ContributionRecord>; at: number }>();
  let lastLine = '';
  let inviteProblem = '';
  let productionChangedAt = 0;
  let rereading: ReturnType<typeof setTimeout> | undefined;

  /** The list is read every few seconds, so a line that repeats the last one is left out. */
  const logOnce = (line: string) => {
    if (line !== lastLine) addLog(line);
    lastLine = line;
  };
  const find = (relayId: string): RelayRecord | undefined => store.getState().relays.find(({ id }) => id === relayId);
  const findAbsent = (relayId: string) => store.getState().absentGuests.find(({ id }) => id === relayId);

  const patchRelay = (relayId: string, fields: Partial<GuestRelay>) =>
    store.update((state) => ({
      ...state,
      relays: state.relays.map((relay) => (relay.id === relayId ? withFields(relay, fields) : relay)),
    }));

  const noteRecords = (contributions: readonly ContributionRecord[], askedAt: number) => {
    const entries = contributions.map((record) => {
      const { decided = {}, at = 0 } = records.get(record.id) ?? {};
      // This list may not know the decisions yet, but everything else in it is newer than they are.
      const noted =
        at > askedAt
          ? { record: withAnswer(record, { asked: decided, answer: {} }), decided, at }
          : { record, decided: {}, at: 0 };
      return [record.id, noted] as const;
    });
    // An old list may not have everybody yet.
    const newer = [...records].filter(([, { at }]) => at > askedAt);
    records = new Map([...newer, ...entries]);
  };

  /** Logs why a guest without a camera appears with initials in place of a picture. */
  const logPictures = (contributions: readonly ContributionRecord[]) => {
    for (const { id, label, contributorPictureUrl } of contributions) {
      if (toldPictures.has(id)) continue;
      toldPictures.add(id);
      const notSent = 'not sent by the server (none on the account, or joined from a Studio)';
      const received = String(contributorPictureUrl).startsWith('https:')
        ? 'received'
        : 'received but not https - initials shown';
      addLog(`[remote] ${label || 'Guest'}: profile picture ${contributorPictureUrl ? received : notSent}.`);
    }
  };
  const tellOfInvitations = (invites: readonly ListedInvite[]) => {
    const news = invitationNotices(invites, toldInvitations);
    for (const { id, text } of news) {
      toldInvitations.add(id);
      addLog(`[remote] invitation: ${text}`);
    }
    const [only] = news;
    if (!only) return;
    const text = news.map((notice) => notice.text).join('\n');
    notices.showNoticeModal({ title: news.length > 1 ? 'Invitations' : only.title, text });
  };

  /** Does not fail: people who wait to join must appear even if the invitations cannot be read. */
  const askForInvites = async (productionId: string): Promise<readonly ListedInvite[] | undefined> => {
    try {
      const { invites } = await ask('listInvites', { productionId });
      inviteProblem = '';
      return invites;
    } catch (failure) {
      const problem = wordsOf(failure, 'no answer');
      if (problem !== inviteProblem) addLog(`[relay] failed to refresh the invite links: ${problem}`);
      inviteProblem = problem;
      return undefined;
    }
  };

  const read = async () => {
    const { remoteProduction } = store.getState();
    if (!remoteProduction || !isProductionOpen(store.getState())) return;
    const askedAt = Math.max(0, performance.now() - LISTS_LAG_MS);
    const productionId = remoteProduction.id;
    const { system, isRecordingLocal: isRecording } = store.getState();
    const readLists = async () => {
      const [people, invites] = await Promise.all([
        ask('listContributions', { productionId, system, isRecording }),
        askForInvites(productionId),
      ]);
      return { ...people, contributions: people.contributions.filter((contribution) => contribution?.id), invites };
    };
    try {
      const first = await readLists();
      const lists = isHalfKnown(store.getState(), first) ? await readLists().catch(() => first) : first;
      if (!isOpenProduction(store.getState(), productionId)) return;
      const { contributions, invites, picturePublish } = lists;
      noteRecords(contributions, askedAt);
      // The operator may have changed the room in the meantime. This answer does not know that yet.
      const current = store.getState().remoteProduction ?? lists.production;
      const isNews = current === remoteProduction && productionChangedAt <= askedAt;
      const production = isNews ? lists.production : current;
      store.update((state) =>
        withFreshList(
          state,
          { production, contributions, picturePublish, invites, askedAt },
          { mediaOrigin, linksOf: links.read, removed },
        ),
      );
      const open = (invites ?? []).filter(({ status }) => status === 'active').length;
      logOnce(
        `[relay] refreshed media relays, ${contributions.length} production contribution(s), and ${open} active invite(s)`,
      );
      logPictures(contributions);
      tellOfInvitations(invites ?? []);
    } catch (failure) {
      const problem = wordsOf(failure, 'Unable to refresh the list of guests.');
      logOnce(`[relay] failed to refresh relays: ${problem}`);
      throw failure;
    }
  };

  const refresh = oneMore(read);
  /** Until then, a decision overrides every list, and hides what else has happened. */
  const readOnceSettled = () => {
    clearTimeout(rereading);
    rereading = setTimeout(() => refresh().catch(() => {}), LISTS_LAG_MS + 1);
  };

  return {
    /** Reads the whole list. Throws an error with a text for the operator. */
    refresh,
    /** The same, for the operator's button. */
    refreshMediaRelays: async (): Promise<void> => {
      if (!isInAnothersShow(store.getState())) return refresh();
      const text = 'A contributor cannot manage other participants in the host production.';
      notices.showNoticeModal({ title: 'Owner controls unavailable', text });
    },
    /** After a failed request: reads the list to find out whether the service has carried it out after all. */
    showsAfterAll: async (relayId: string, isDone: (relay: RelayRecord) => boolean): Promise<boolean> => {
      await refresh().catch(() => {});
      const relay = find(relayId);
      return relay !== undefined && isDone(relay);
    },
    find,
    /** Finds a guest whose network has dropped. */
    findAbsent,
    patchRelay,
    /** Changes only the label of their channel in the mixer: its id never changes. */
    rename: (relayId: string, wanted: string) => {
      const name = wanted.trim();
      if (!name) return;
      store.update((state) => {
        const renamed = (relay: RelayRecord) => (relay.id === relayId ? { ...relay, name, guestName: name } : relay);
        const relays = state.relays.map(renamed);
        const mixer = reconcileGuestAudioChannels(relays, state);
        const guestNames = { ...state.guestNames, [relayId]: name };
        return { ...state, relays, absentGuests: state.absentGuests.map(renamed), ...mixer, guestNames };
      });
    },
    /**
     * Enters a decision that the service has confirmed. `asked` is what it was asked for, in its own words: the answer may
     * leave that out. `decided` overrides every list that was requested earlier.
     */
    confirm: (
      relayId: string,
      { production, contribution }: { production: ProductionRecord; contribution: ContributionRecord },
      asked: Partial<ContributionRecord>,
      decided: (confirmed: GuestRecord) => Partial<GuestRecord>,
    ) => {
      const { id } = contribution;
      const known = records.get(id) ?? { record: { id }, decided: {} };
      const record = withAnswer(known.record, { asked, answer: contribution });
      records.set(id, { record, decided: withAnswer(known.decided, { asked, answer: {} }), at: performance.now() });
      store.update((state) => {
        if (!isOpenProduction(state, production.id)) return state;
        const relays = state.relays.map((relay, index) => {
          if (relay.id !== relayId) return relay;
          const known = asKnownHere(record, relay);
          const confirmed = named(
            contributionToRelay(known, production, mediaOrigin, index),
            state.guestNames[relayId],
          );
          // With 0, decisions that were confirmed earlier stay protected too: an old list may still arrive.
          return { ...mergeServerRelay(relay, confirmed, 0), ...decided(confirmed) };
        });
        const mixer = reconcileGuestAudioChannels(relays, state);
        return { ...state, relays, ...mixer, remoteProduction: productionAfter(state, production) };
      });
      readOnceSettled();
    },
    /** Enters a change of the production itself, which the service has confirmed. */
    confirmProduction: (answer: ProductionRecord, asked: Partial<ProductionRecord>) => {
      productionChangedAt = performance.now();
      patch(store, { remoteProduction: productionAfter(store.getState(), answer, asked) });
      readOnceSettled();
    },
    /** Adds an invitation that the service has just created. */
    add: (relay: RelayRecord) =>
      store.update((state) => ({
        ...state,
        relays: [{ ...relay, addedAt: performance.now() }, ...state.relays.filter(({ id }) => id !== relay.id)],
      })),
    /** Adds or replaces the input for an encoder, and its channel in the mixer. */
    putInput: (input: EncoderRecord) =>
      store.update((state) => {
        const isKnown = state.relays.some(({ id }) => id === input.id);
        const relays = isKnown
          ? state.relays.map((relay) => (relay.id === input.id ? input : relay))
          : [input, ...state.relays];
        return { ...state, relays, ...reconcileGuestAudioChannels(relays, state) };
      }),
    /** Removes relays that no longer exist at the service. */
    remove: (relayIds: readonly string[]) => {
      for (const id of relayIds) removed.set(id, performance.now());
      store.update((state) => {
        const isOther = ({ id }: RelayRecord) => !relayIds.includes(id);
        const relays = state.relays.filter(isOther);
        const isOffered = relays.some((relay) => isInviteSlot(relay) && relay.inviteId === state.remoteInvite?.id);
        return {
          ...state,
          relays,
          absentGuests: state.absentGuests.filter(isOther),
          ...reconcileGuestAudioChannels(relays, state),
          remoteInvite: isOffered ? state.remoteInvite : null,
        };
      });
      if (relayIds.length > 0) readOnceSettled();
    },
    dispose: () => clearTimeout(rereading),
  };
};
export type GuestList = ReturnType<typeof createGuestList>;
