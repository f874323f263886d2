/*
 * Plays short scripts of what happens around a show and checks whether the viewers hear one guest,
 * Ana. openStudio joins the studio's state, the picture on air, the guest groups, the hearing
 * rules and the follower of seen guests. Each event changes one of the stores, the parts react,
 * and isHeard plans the broadcast routes from the outcome. The stores and the storage outlive a
 * page, while everything that start() creates is made anew when the page dies.
 */
import { expect, test } from 'vitest';
import type { ProductionRecord } from '../../../../bridge/guests/production';
import { createStore, patch } from '../../../store';
import { emptyComposition, type RemoteSource } from '../../composition';
import type { GuestRecord } from '../../remote';
import type { StudioState } from '../../runtime';
import { createDefaultStudioState } from '../../studioState';
import { createChannelBook } from '../channelBook';
import type { ChannelMap } from '../channels';
import { planBroadcastRoutes } from '../graph/routes';
import type { SoundInput } from '../graph/soundInputs';
import { createHearing } from './createHearing';
import { createGuestGroupStore } from './guestGroupStore';
import { reconcileGuestAudioChannels } from './relayChannels';
import { followSeenGuests } from './seenGuests';

const BUS = 'guest:ana';
const ana = {
  id: 'production:ana',
  name: 'Ana',
  contributionId: 'ana',
  inviteId: 'link',
  audioChannelName: BUS,
  sourceType: 'mobile-device',
  status: 'vero',
  stage: 'hidden',
  admissionStatus: 'approved',
} as GuestRecord;

/** A Studio that has let Ana in. */
const openStudio = () => {
  // Kept outside start(), so that the next page finds the groups which the last one stored.
  const kept = new Map<string, string>();
  const storage = { getItem: (key: string) => kept.get(key) ?? null, setItem: kept.set.bind(kept) };
  const store = createStore<StudioState>({
    ...createDefaultStudioState(null),
    relays: [ana],
    remoteProduction: { id: 'p', status: 'draft' } as ProductionRecord,
    channels: { [BUS]: { gain: 75, muted: false, type: 'guest', sourceId: ana.id } } as ChannelMap,
  });
  const onAir = createStore({ composition: emptyComposition(store.getState()) });
  // Patching the composition is what wakes followSeenGuests, which notes Ana only if a show is on
  // at that moment.
  const show = (isShown: boolean) => {
    const remoteSources = isShown ? [{ id: 'layer', relayId: ana.id, visible: true } as RemoteSource] : [];
    patch(onAir, { composition: { ...onAir.getState().composition, remoteSources } });
  };
  // A page that goes on with a running show must not forget who was seen. So after "GO VERO, in,
  // page dies, out" Ana is still heard.
  const start = (hasBegun: boolean) => {
    const groups = createGuestGroupStore(storage as unknown as Storage);
    return {
      groups,
      ...createHearing({ store, channels: createChannelBook(store), groups, userId: 'me' }),
      seen: followSeenGuests({ store, groups, onAir, hasBegun, hideGuest: () => show(false) }),
    };
  };
  // The events read this variable when they happen, so after "page dies" they act on the new page.
  let page = start(false);
  // Starts from the original Ana each time, so fields set by an earlier event are lost.
  // "auto-approved" followed by "speaker" would leave her without autoApproved.
  const be = (fields: Partial<GuestRecord>) => patch(store, { relays: [{ ...ana, ...fields }] });
  const room = (isLeading: boolean) =>
    patch(store, {
      remoteProduction: { id: 'p', isLeading, webinar: { enabled: true, state: 'open' } } as ProductionRecord,
    });

  const events: Record<string, () => void> = {
    in: () => show(true),
    out: () => show(false),
    'GO VERO': () => patch(store, { isStartingVero: true }),
    'END VERO': () => patch(store, { isVero: false }),
    'the line fails': () =>
      patch(store, { isVero: false, recoveryBanner: { phase: 'recovering' } as StudioState['recoveryBanner'] }),
    REC: () => patch(store, { isRecordingLocal: true }),
    'REC off': () => patch(store, { isRecordingLocal: false }),
    'live of the own phone': () =>
      patch(store, { contributorSession: { ...store.getState().contributorSession, phase: 'vero', isOwnPhone: true } }),
    'page dies': () => {
      // The old follower has to stop first, or it would go on reacting to the same stores beside
      // the new one.
      page.seen.dispose();
      page = start(true);
    },
    'to Backstage': () => page.seen.moveGuest(BUS, 'backstage'),
    'to On stage': () => page.seen.moveGuest(BUS, 'stage'),
    'to Panel 2': () => page.seen.moveGuest(BUS, page.groups.createGroup('Panel 2') ?? ''),
    'link On stage': () => page.groups.setLinkDefault('link', 'stage'),
    'Broadcast on': () => page.groups.setException(BUS, 'master', true),
    'Broadcast off': () => page.groups.setException(BUS, 'master', false),
    'On stage VERO': () => page.groups.setOnAir('stage', true, [BUS]),
    'On stage NOT VERO': () => page.groups.setOnAir('stage', false, [BUS]),
    'auto-approved': () => be({ autoApproved: true }),
    'own second Studio': () => be({ contributorUserId: 'me' }),
    'own phone': () => {
      be({ contributorUserId: 'me', ownerDevice: true });
      // Only the reconciled channel carries isOwnPhone, which is derived from ownerDevice.
      // Changing the relay alone would leave the channel as that of an ordinary guest.
      patch(store, reconcileGuestAudioChannels(store.getState().relays, store.getState()));
    },
    Talk: () => page.groups.setTalkback('backstage'),
    'let go': () => page.groups.setTalkback(null),
    // groupsIn ignores what was taken off the broadcast in this system, so a speaker is heard even
    // after "On stage NOT VERO".
    webinar: () => patch(store, { system: 'varbinar' }),
    'room opens': () => room(true),
    'room opens elsewhere': () => room(false),
    'another Studio leads': () => patch(store, { remoteProduction: { id: 'p', isLeading: false } as ProductionRecord }),
    speaker: () => be({ webinarRole: 'speaker' }),
    'attendee opens microphone': () => be({ webinarRole: 'attendee', webinarMicOpen: true }),
  };
  return {
    run: async (script: string) => {
      for (const name of script.split(', ')) {
        const happen = events[name];
        // A misspelt event would otherwise do nothing, and the script might pass for the wrong
        // reason.
        if (!happen) throw new Error(`Nobody knows how to "${name}".`);
        happen();
        // Two turns of the microtask queue let reactions that were put off finish before the next
        // event.
        await null;
        await null;
        // Going on air takes two steps, the press and then the start. Both flags change in one
        // patch, so that no state in between looks like the end of the show.
        if (store.getState().isStartingVero) patch(store, { isStartingVero: false, isVero: true });
      }
    },
    /** Somebody else is on stage. */
    isPromised: () => {
      // Puts Ben on stage and leaves Ana pending and without a channel, so the answer can come
      // only from her groups and her past. This changes the Studio for good, so it must be the
      // last call.
      page.groups.move('guest:ben', 'stage');
      const channels = { 'guest:ben': { gain: 75, muted: false, type: 'guest', sourceId: 'ben' } } as ChannelMap;
      const relays = store.getState().relays.map((relay) => ({ ...relay, admissionStatus: 'pending' }) as GuestRecord);
      patch(store, { channels, relays });
      return page.isHeardOnceLetIn(ana.id);
    },
    isHeard: () => {
      const { relays } = store.getState();
      const inputs = new Map([[BUS, { id: BUS } as SoundInput]]);
      const { composition } = onAir.getState();
      const given = {
        hearing: page.hearing.getState(),
        relays,
        inputs,
        shown: composition,
        edited: composition,
        isMonitoring: false,
        debugMode: 'all',
        fadeSeconds: 0,
      };
      // Her bus is the only input, so the first route is hers. Without a route the result would be
      // undefined, which fails both tests: "not heard" means a route that does not lead to the
      // master.
      return planBroadcastRoutes(given).routes[0]?.sends.includes('master');
    },
  };
};

// Being in the picture during a show lifts a guest from backstage to the stage, even one moved
// there before, as in "to Backstage, GO VERO, in". In "REC, in, REC off, to Backstage, REC" no
// show is on when she is moved, so she stays in the picture and the second recording notes her
// again.
test.each([
  'GO VERO, in',
  'in, GO VERO',
  'in, REC',
  'REC, in, out, REC off, REC',
  'GO VERO, in, out',
  'GO VERO, in, page dies, out',
  'to Backstage, GO VERO, in',
  'GO VERO, in, out, to Backstage, in',
  'GO VERO, in, to Backstage, in',
  'REC, in, REC off, to Backstage, REC',
  'GO VERO, in, Broadcast off, to On stage',
  'GO VERO, in, Broadcast on, On stage NOT VERO, On stage VERO',
  'auto-approved, GO VERO, in',
  'link On stage, GO VERO',
  'to Backstage, webinar, room opens, speaker',
  'On stage NOT VERO, webinar, room opens, speaker',
  'webinar, room opens, attendee opens microphone',
  'another Studio leads, GO VERO, in',
  'GO VERO, in, Talk',
  'live of the own phone, in',
  'in, live of the own phone, out',
  'own phone, GO VERO, Talk, let go',
])('viewers hear Ana after: %s', async (script) => {
  const studio = openStudio();
  await studio.run(script);
  expect(studio.isHeard()).toBe(true);
});

// Each show starts with nobody seen, so whoever left the picture before it stays unheard. Being
// seen lifts guests only from backstage: in "to Panel 2" she belongs to another group, which is
// not on air by default. An auto-approved guest does not get the group of the link.
test.each([
  'in, out, GO VERO',
  'REC, in, out, GO VERO',
  'REC, in, out, REC off, GO VERO',
  'REC, in, out, REC off, live of the own phone',
  'GO VERO, in, page dies, out, END VERO, live of the own phone',
  'GO VERO, in, to Backstage, page dies',
  'GO VERO, in, to Panel 2',
  'GO VERO, in, Broadcast off, Broadcast on, out, to Backstage',
  'GO VERO, in, Broadcast off, On stage NOT VERO, On stage VERO',
  'GO VERO, in, Broadcast on, On stage NOT VERO',
  'link On stage, auto-approved, GO VERO',
  'to On stage, webinar, room opens',
  'own second Studio, webinar, room opens',
  'room opens elsewhere, speaker, GO VERO',
  'another Studio leads, to On stage, GO VERO',
  'own phone, GO VERO, Talk',
])('viewers do not hear Ana after: %s', async (script) => {
  const studio = openStudio();
  await studio.run(script);
  expect(studio.isHeard()).toBe(false);
});

// The end of a show clears who was seen, but a failing line does not, since the show is still
// being recovered. The group of a link holds in either case.
test.each([
  { script: 'GO VERO', isPromised: false },
  { script: 'link On stage, GO VERO', isPromised: true },
  { script: 'link On stage, auto-approved, GO VERO', isPromised: false },
  { script: 'GO VERO, in, out', isPromised: true },
  { script: 'GO VERO, in, out, END VERO', isPromised: false },
  { script: 'GO VERO, in, out, the line fails', isPromised: true },
  { script: 'link On stage, GO VERO, in, END VERO', isPromised: true },
])('at the door after "$script", she will be heard once she is let in and a show is on: $isPromised', async (given) => {
  const studio = openStudio();
  await studio.run(given.script);
  expect(studio.isPromised()).toBe(given.isPromised);
});
