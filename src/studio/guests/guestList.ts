import type { ContributionRecord, ListedInvite, ProductionRecord } from '../../../bridge/guests/production';
import type { Store } from '../../store';
import {
  asHeardHere,
  contributionToRelay,
  type GuestRelay,
  isInviteSlot,
  keepUnchanged,
  mergeServerRelay,
  type RelayRecord,
} from '../remote';
import { isContributing, type Notices, type StudioState } from '../runtime';
import { reconcileGuestAudioChannels } from '../sound';
import { withFreshList } from './freshList';
import { invitationNotices } from './invitationNotices';
import type { InviteLinksStore } from './inviteLinks';
import { oneMore } from './oneMore';
import { type AskProduction, wordsOf } from './productionCalls';
import { isOpenProduction, isProductionOpen, withRoomKept } from './state';

type Given = {
  store: Store<StudioState>;
  ask: AskProduction;
  links: InviteLinksStore;
  /** Of the media server, where previews of guests are. */
  mediaOrigin: string;
  notices: Pick<Notices, 'showNoticeModal'>;
  addLog: (line: string) => void;
};

/** Guests and invitations of the Studio's production, as the service tells of them and the operator decides. */
export const createGuestList = ({ store, ask, links, mediaOrigin, notices, addLog }: Given) => {
  const toldInvitations = new Set<string>();
  const toldPictures = new Set<string>();
  const removed = new Map<string, number>();
  let lastLine = '';
  let inviteProblem = '';

  /** A list is read every few seconds: only what is new in it belongs into the log. */
  const logOnce = (line: string) => {
    if (line !== lastLine) addLog(line);
    lastLine = line;
  };
  const find = (relayId: string): RelayRecord | undefined => store.getState().relays.find(({ id }) => id === relayId);
  const findAbsent = (relayId: string) => store.getState().absentGuests.find(({ id }) => id === relayId);

  const patchRelay = (relayId: string, fields: Partial<GuestRelay>) =>
    store.update((state) => ({
      ...state,
      relays: state.relays.map((relay) => (relay.id === relayId ? { ...relay, ...fields } : relay)),
    }));

  /** Why a guest without a camera is a letter. */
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

  /** Whoever is at the door must be seen, also when the service does not say which links are open. */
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
    const askedAt = performance.now();
    const productionId = remoteProduction.id;
    try {
      const [people, invites] = await Promise.all([
        ask('listContributions', { productionId, system: store.getState().system }),
        askForInvites(productionId),
      ]);
      if (!isOpenProduction(store.getState(), productionId)) return;
      const contributions = people.contributions.filter((contribution) => contribution?.id);
      const { production, picturePublish } = people;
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

  return {
    /** Reads the whole list. Fails with words for the operator. */
    refresh,
    /** The same, at the operator's request. */
    refreshMediaRelays: async (): Promise<void> => {
      if (!isContributing(store.getState())) return refresh();
      const text = 'A contributor cannot manage other participants in the host production.';
      notices.showNoticeModal({ title: 'Owner controls unavailable', text });
    },
    /** An answer that did not come says nothing: what the service has done stands in its list. */
    showsAfterAll: async (relayId: string, isDone: (relay: RelayRecord) => boolean): Promise<boolean> => {
      await refresh().catch(() => {});
      const relay = find(relayId);
      return relay !== undefined && isDone(relay);
    },
    find,
    /** One whose network has dropped. */
    findAbsent,
    patchRelay,
    /** Their channel keeps its own name, which no guest can share. */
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
    /** The service has confirmed a decision about one guest: `decided` holds against every list asked for before. */
    confirm: (
      relayId: string,
      { production, contribution }: { production: ProductionRecord; contribution: ContributionRecord },
      decided: Partial<GuestRelay> | ((confirmed: RelayRecord) => Partial<GuestRelay>),
    ) =>
      store.update((state) => {
        if (!isOpenProduction(state, production.id)) return state;
        const relays = state.relays.map((relay, index) => {
          if (relay.id !== relayId) return relay;
          const confirmed = contributionToRelay(asHeardHere(contribution, relay), production, mediaOrigin, index);
          // Decisions that were confirmed before stay marked as such: a list may still be on its way.
          const fields = typeof decided === 'function' ? decided(confirmed) : decided;
          return { ...mergeServerRelay(relay, confirmed, 0), ...fields };
        });
        const mixer = reconcileGuestAudioChannels(relays, state);
        const remoteProduction = keepUnchanged(state.remoteProduction ?? undefined, withRoomKept(state, production));
        return { ...state, relays, ...mixer, remoteProduction };
      }),
    /** For whoever adds to the list what the service has just made. */
    add: (relay: RelayRecord) =>
      store.update((state) => ({
        ...state,
        relays: [{ ...relay, addedAt: performance.now() }, ...state.relays.filter(({ id }) => id !== relay.id)],
      })),
    /** The input for an encoder, new or changed. The mixer hears of it in the same moment. */
    putInput: (input: RelayRecord) =>
      store.update((state) => {
        const isKnown = state.relays.some(({ id }) => id === input.id);
        const relays = isKnown
          ? state.relays.map((relay) => (relay.id === input.id ? input : relay))
          : [input, ...state.relays];
        return { ...state, relays, ...reconcileGuestAudioChannels(relays, state) };
      }),
    /** They are gone at the service. Their layers leave the canvas, too. */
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
          remoteSources: state.remoteSources.filter(({ relayId }) => !relayIds.includes(relayId ?? '')),
          remoteInvite: isOffered ? state.remoteInvite : null,
        };
      });
    },
  };
};
export type GuestList = ReturnType<typeof createGuestList>;
