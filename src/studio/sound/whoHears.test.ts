/*
 * Runs short scripts of operator steps against a sample show and checks which channels the
 * viewers, the guest Ben and the operator hear. `openShow` joins the channel book, the hearing and
 * the route planner around one store, with plain sets for the two canvases and a map for the
 * audiences. After each step the routes are planned again, which also refreshes the `heard` store
 * given to `endSoloWith`. `hears` turns the routes of one bus into a string of names, which the
 * table compares.
 */
import { expect, test } from 'vitest';
import { createStore } from '../../store';
import type { RemoteSource } from '../composition';
import { type RelayRecord, shareSlotId } from '../remote';
import { patch, type StudioState } from '../runtime';
import { createDefaultStudioState } from '../studioState';
import { withSystem } from '../systems';
import { createChannelBook } from './channelBook';
import { type ChannelMap, MASTER_CHANNEL, type StudioAudioChannel } from './channels';
import { type HeardChannels, planBroadcastRoutes } from './graph/routes';
import type { Audience, SoundInput } from './graph/soundInputs';
import { createHearing } from './guests/createHearing';
import { createGuestGroupStore } from './guests/guestGroupStore';
import { isSilent, listClosedBySolo } from './model/solo';
import { soundPart } from './state';

/**
 * Without a type, neither `type` nor `sourceId` is set. With one, `sourceId` equals the type
 * unless `more` replaces it, as the guest channels do with their relay id.
 */
const channel = (type?: string, more: Partial<StudioAudioChannel> = {}): StudioAudioChannel => ({
  gain: 75,
  muted: false,
  ...(type && { type, sourceId: type }),
  ...more,
});
/**
 * `more` comes last, so a share can replace the contribution id and an encoder its source type.
 * The cast is needed because just some fields of a relay are given.
 */
const guest = (id: string, more: object = {}): RelayRecord =>
  ({
    id,
    contributionId: id,
    audioChannelName: `guest:${id}`,
    sourceType: 'mobile-device',
    admissionStatus: 'approved',
    ...more,
  }) as RelayRecord;

/**
 * A show with Ana on stage, who also shares a film, and Ben backstage. The piano and the choir are inputs in the room;
 * the choir is muted.
 */
const openShow = () => {
  const relays = [
    guest('Ana', { webinarRole: 'speaker' }),
    guest('Ben'),
    guest('Ana:share', { contributionId: '', slotId: shareSlotId('Ana') }),
    guest('Encoder', { sourceType: 'external-rtmp' }),
  ];
  const store = createStore<StudioState>({
    ...createDefaultStudioState(null),
    monitoringEnabled: true,
    relays,
    channels: {
      Mic: channel(),
      Piano: channel('manual-external'),
      Choir: channel('manual-external', { muted: true }),
      DAW: channel('daw-audio', { dawHint: {} }),
      Film: channel('media-audio'),
      Music: channel('media-audio'),
      'guest:Ana': channel('guest', { sourceId: 'Ana' }),
      'guest:Ben': channel('guest', { sourceId: 'Ben' }),
      'guest:Ana:share': channel('guest', { sourceId: 'Ana:share' }),
      'OBS Audio': channel('guest', { sourceId: 'Encoder' }),
      [MASTER_CHANNEL]: channel(),
    } as ChannelMap,
  });
  // This storage never returns a saved value and drops what is written, so no test inherits groups
  // from another.
  const groups = createGuestGroupStore({ getItem: () => null, setItem: () => {} } as unknown as Storage);
  const heard = createStore<HeardChannels>({});
  const audiences = new Map<string, Audience>();
  // Relay ids visible on the broadcast canvas; `edited` holds those on the canvas being edited. An
  // id that is in neither set is on no canvas.
  const shown = new Set(['Ana:share', 'Encoder']);
  const edited = new Set<string>();

  groups.move('guest:Ana', 'stage');
  const book = createChannelBook(store);
  const { hearing, setChannelSend } = createHearing({ store, channels: book, groups, userId: 'me' });
  const canvasWith = (ids: ReadonlySet<string>) => ({
    remoteSources: [...ids].map((relayId) => ({ relayId, visible: true }) as RemoteSource),
  });
  // Reads the store anew on each call, so it must run after a change for `heard` to be current.
  // The master channel is left out of the inputs, and an input without an entry in `audiences` is
  // for everybody.
  const plan = () => {
    const { channels, relays: now, monitoringEnabled: isMonitoring } = store.getState();
    const inputs = new Map(
      Object.keys(channels)
        .filter((id) => id !== MASTER_CHANNEL)
        .map((id) => [id, { id, audience: () => audiences.get(id) ?? 'everybody' } as SoundInput]),
    );
    const canvases = { shown: canvasWith(shown), edited: canvasWith(edited) };
    const { routes } = planBroadcastRoutes({
      hearing: hearing.getState(),
      relays: now,
      inputs,
      ...canvases,
      isMonitoring,
      fadeSeconds: 0,
      debugMode: 'all',
    });
    // Replaces the whole map instead of merging, so a channel that lost its route also disappears
    // from `heard`.
    heard.update(() => Object.fromEntries(routes.map((route) => [route.id, route])));
    return routes;
  };
  // From here on a change of the hearing plans the routes by itself. The first plan is made by
  // hand, so that `heard` is already filled when `endSoloWith` receives it.
  hearing.subscribe(plan);
  plan();
  book.endSoloWith(heard, hearing);

  // The keys are the words of the scripts. A key may be a whole step, such as 'clear solo', or the
  // part before a name, such as 'no broadcast'.
  const verbs: Record<string, (name: string) => void> = {
    mute: (name) => book.update(name, { muted: true }),
    unmute: (name) => book.update(name, { muted: false }),
    solo: book.setSolo,
    'clear solo': () => book.setSolo(undefined),
    listen: (name) => book.update(name, { listen: true }),
    'do not listen': (name) => book.update(name, { listen: false }),
    'Monitor off': () => patch(store, { monitoringEnabled: false }),
    'own phone': (name) => book.update(name, { isOwnPhone: true }),
    remove: book.remove,
    take: (name) => {
      audiences.set(name, 'operator');
      // Only an id on the broadcast canvas moves to the edited one. 'take Ana:share' therefore
      // moves a view, whereas 'take Film' just changes the audience, as Film is in neither set.
      if (shown.delete(name)) edited.add(name);
    },
    hide: (name) => void [shown, edited].map((canvas) => canvas.delete(name)),
    'no broadcast': (name) => setChannelSend(name, 'master', false),
    talk: groups.setTalkback,
    'let go': () => groups.setTalkback(null),
    move: (name) => groups.move(`guest:${name}`, 'backstage'),
    restart: () => {
      // The trip through JSON keeps only what a saved file could hold; functions and undefined
      // fields are dropped.
      const saved = JSON.parse(JSON.stringify(soundPart.write?.(store.getState())));
      store.update((state) => ({ ...state, ...soundPart.restore?.(saved) }));
    },
    webinar: () => store.update((state) => withSystem(state, 'varbinar')),
    studio: () => store.update((state) => withSystem(state, 'studio')),
    'unmute them': () => {
      // The list is made once, before the first update, so unmuting one channel does not change
      // which others are visited.
      for (const name of listClosedBySolo(store.getState().channels)) book.update(name, { muted: false });
    },
  };
  return {
    run: async (script: string) => {
      for (const step of script.split(', ')) {
        // The last word is the name and all before it the verb: 'no broadcast Film' gives 'no
        // broadcast' and 'Film'. A single word does not match, so the whole step becomes the verb.
        const [, verb = step, name = ''] = /^(.+) (\S+)$/.exec(step) ?? [];
        // The whole step is looked up first. Otherwise 'unmute them' would run `unmute` on a
        // channel called 'them'.
        const run = verbs[step] ?? verbs[verb];
        if (!run) throw new Error(`Nobody knows how to "${step}".`);
        run(name);
        plan();
        // Lets reactions that wait in the microtask queue run before the next step, so that steps
        // do not overlap.
        await null;
        await null;
      }
    },
    hears: (bus: string): string => {
      const { channels } = store.getState();
      // A silent channel is still heard on a guest's bus if its route leaves before the fader.
      // That is how Ben hears a muted Mic during talkback, while viewers do not.
      const isHeard = ({ id, sends, isBeforeFader }: ReturnType<typeof plan>[number]) =>
        sends.includes(bus) && (!isSilent(channels, id) || (isBeforeFader && bus.startsWith('guest:')));
      // Names follow the order of the routes, so the expected strings check the order too.
      return plan()
        .flatMap((route) => (isHeard(route) ? route.id.replace('guest:', '') : []))
        .join(' ');
    },
  };
};

/**
 * What is heard before any step. Choir is muted and appears nowhere, Ben does not hear himself,
 * and viewers do not hear him as he is backstage. The operator gets no Mic, Piano or DAW, which
 * are in the same room.
 */
const START = {
  viewers: 'Mic Piano DAW Film Music Ana Ana:share OBS Audio',
  ben: 'Mic Piano DAW Film Music Ana Ana:share OBS Audio',
  operator: 'Film Music Ana Ben Ana:share OBS Audio',
};
/**
 * When a solo ends because its channel is gone or taken off the air, Mic, Piano and DAW stay
 * closed. They open again only by 'clear solo' or by unmuting them.
 */
const AFTER_SOLO = {
  viewers: 'Music Ana Ana:share OBS Audio',
  ben: 'Music Ana Ana:share OBS Audio',
  operator: 'Music Ana Ben Ana:share OBS Audio',
};
const only = (name: string) => ({ viewers: name, ben: name, operator: name });

// A row names just the buses it cares about, and a key after `...START` or `...AFTER_SOLO`
// overrides it. Pairs of rows show that order matters: a mute made during a solo outlasts 'clear
// solo', while an unmute made during it does not let the channel through.
test.each([
  { steps: 'listen Mic', ...START, operator: `Mic ${START.operator}` },
  {
    steps: 'no broadcast Film, no broadcast Mic, listen Mic',
    viewers: 'Piano DAW Music Ana Ana:share OBS Audio',
    operator: `Mic ${START.operator}`,
  },
  { steps: 'Monitor off, listen Mic', ...START, operator: 'Film Music' },
  { steps: 'Monitor off, take Film, do not listen Music', operator: 'Film' },
  { steps: 'solo Film', ...only('Film') },
  { steps: 'solo Film, clear solo', ...START },
  { steps: 'solo Film, solo guest:Ana, clear solo', ...START },
  { steps: 'solo Film, mute Mic, clear solo', viewers: START.viewers.replace('Mic ', '') },
  { steps: 'mute Mic, solo Film, unmute Mic', ...only('Film') },
  { steps: 'solo guest:Ana, remove guest:Ana', viewers: 'Film Music Ana:share OBS Audio' },
  { steps: 'talk backstage', viewers: START.viewers.replace('Mic ', '') },
  { steps: 'talk backstage, no broadcast Mic, let go', viewers: START.viewers.replace('Mic ', '') },
  { steps: 'solo Film, remove Film', ...AFTER_SOLO },
  { steps: 'solo Film, take Film', ...AFTER_SOLO, operator: `Film ${AFTER_SOLO.operator}` },
  { steps: 'solo Film, remove Film, unmute them', viewers: START.viewers.replace('Film ', '') },
  { steps: 'solo guest:Ana, move Ana', viewers: 'Film Music OBS Audio' },
  { steps: 'solo Film, restart', viewers: '' },
  { steps: 'solo Film, webinar', viewers: 'Ana Ana:share OBS Audio' },
  { steps: 'solo Mic, webinar', viewers: 'Mic Ana Ana:share OBS Audio' },
  { steps: 'own phone guest:Ana, webinar, studio, solo Film, webinar', viewers: 'Ana:share OBS Audio' },
  { steps: 'webinar, studio, solo Film, webinar', viewers: 'Ana Ana:share OBS Audio' },
  { steps: 'webinar, studio, solo Film, webinar, unmute them', viewers: 'Mic Ana Ana:share OBS Audio' },
  { steps: 'solo Mic, talk backstage', viewers: '', ben: 'Mic', operator: '' },
  { steps: 'solo Mic, talk backstage, let go', viewers: 'Mic', ben: 'Mic', operator: '' },
  { steps: 'mute Mic, listen Mic, talk backstage', ben: START.ben, operator: START.operator },
  {
    steps: 'take Ana:share, take Encoder',
    viewers: 'Mic Piano DAW Film Music Ana',
    operator: 'Film Music Ana Ben Ana:share',
  },
  {
    steps: 'hide Ana:share',
    viewers: 'Mic Piano DAW Film Music Ana OBS Audio',
    operator: 'Film Music Ana Ben OBS Audio',
  },
])('after "$steps" viewers hear "$viewers"', async ({ steps, ...wanted }) => {
  const { run, hears } = openShow();
  await run(steps);
  // `toMatchObject` ignores the buses that a row leaves out.
  expect({ viewers: hears('master'), ben: hears('guest:Ben'), operator: hears('monitor') }).toMatchObject(wanted);
});

// `recall` must still give the three settings after `remove`, and without the type or source id,
// since `toEqual` would reject extra fields that have a value.
test('a film that comes back has its own fader, mute and headphones key', () => {
  const book = createChannelBook(createStore<StudioState>(createDefaultStudioState(null)));
  const set = { gain: 40, muted: true, listen: false };
  book.put('media:film', channel('media-audio', set));
  book.remove('media:film');
  expect(book.recall('media:film')).toEqual(set);
});
