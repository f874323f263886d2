/*
 * Runs the real guest code against a service that lives in memory. A call from the guests goes
 * through `host`, which logs it, works out the answer from the shared `world`, and may delay or
 * refuse it. Tests steer by changing `world` between calls and then read `world`, `store` and
 * `groups` for the outcome. News travels the other way: callbacks such as `world.changed` do
 * nothing until the guests subscribe through the bridge, which swaps in working ones.
 */
import { vi } from 'vitest';
import type { AdmissionNotice } from '../../../bridge/guests/admission';
import type {
  ContributionRecord,
  ListedInvite,
  ProductionRecord,
  WebinarRole,
  WebinarRoom,
} from '../../../bridge/guests/production';
import type { VarNeloBridge } from '../../../bridge/mainWindow';
import { createStore } from '../../store';
import { cloneComposition, emptyComposition } from '../composition';
import type { OnAir } from '../program';
import { createNotices, type StudioState } from '../runtime';
import { createCanvas, createCanvasPreviews } from '../scenes';
import type { Sound } from '../sound';
import { createDefaultStudioState } from '../studioState';
import { createGuests } from './createGuests';

/**
 * Taken from the bridge's own type, so that a misspelt call name in `answers`, `failing` or `held`
 * does not compile.
 */
type Production = NonNullable<VarNeloBridge['production']>;
type Call = keyof Production;
type Answer = { action: 'approve' | 'decline'; ids: string[] };

/**
 * The defaults describe an unused invite that works once. `id` has no default, so two invites
 * cannot share one by accident. `p1` is the id that the first `create` gives out, so the invite
 * fits a Studio that has opened one production.
 */
export const invited = (fields: Partial<ListedInvite> & { id: string }): ListedInvite => ({
  productionId: 'p1',
  name: '',
  role: 'guest',
  status: 'active',
  maxUses: 1,
  useCount: 0,
  revokedAt: null,
  requireVarNeloAuth: false,
  allowBackstageChat: true,
  expiresAt: '2100',
  createdAt: '2026',
  invitee: null,
  ...fields,
});

/**
 * A Studio with guests. The test decides whether the service answers at once, later, or with an error. Needs fake
 * timers.
 */
export const createTestProduction = (
  more: Partial<VarNeloBridge> = {},
  start: Partial<StudioState> = {},
  /** What an earlier page has stored. */
  kept = new Map<string, string>(),
  /** What the service says of single productions: fields of the record, or the status of a refusal; 0 without one. */
  told = new Map<unknown, Partial<ProductionRecord> | number>(),
) => {
  const listeners: ((given: Answer) => void)[] = [];
  // The handlers look here at the moment of a call, so a change takes effect from the next call
  // on. Read lists through `world` each time: several handlers put a new array in place of the old
  // one.
  const world = {
    asked: [] as Call[],
    failing: new Map<Call, string>(),
    /** The status code of every failure. */
    refusedAs: undefined as number | undefined,
    /** Answers to these calls wait until the test releases them. */
    held: new Map<Call, (() => void)[]>(),
    contributions: [] as ContributionRecord[],
    invites: [] as ListedInvite[],
    messages: [] as object[],
    /** The messages of the show that this Studio has joined as a guest. */
    hostMessages: [] as object[],
    productions: 0,
    isLeading: true,
    /** Answers to decisions hold only what was decided. */
    isThin: false,
    notice: null as AdmissionNotice | null,
    rings: 0,
    log: [] as string[],
    landing: new Map<string, string>(),
    /** Called when the operator allows somebody to share their screen. */
    showScreens: () => {},
    nicknameAsked: null as { actionLabel: string; onReady: () => void } | null,
    /** Answers in a desktop notification. */
    answer: (given: Answer) => {
      for (const listener of listeners) listener(given);
    },
    webinar: undefined as WebinarRoom | undefined,
    lastPictureAtMs: Number.NEGATIVE_INFINITY,
    changed: (_kind: string) => {},
    liveness: (_vero: boolean) => {},
  };
  // Built afresh for every answer. The id follows the counter: `p0` before any `create`, `p1`
  // after the first, `p2` after the second.
  const production = () => ({
    id: `p${world.productions}`,
    status: 'draft' as const,
    isLeading: world.isLeading,
    ...(world.webinar && { webinar: world.webinar }),
  });
  // An unknown id yields a fresh record with an empty id instead of an exception, so handlers can
  // answer anyway.
  const find = (id: unknown) => world.contributions.find((one) => one.id === id) ?? { id: '' };
  // Puts a changed copy in place of the record, so that objects in earlier answers keep their old
  // values. The merge is shallow. In the thin form the answer carries just the ids and the changed
  // fields, so the receiver has to merge them with what it already knows.
  const change = (id: unknown, fields: Partial<ContributionRecord>) => {
    world.contributions = world.contributions.map((one) => (one.id === id ? { ...one, ...fields } : one));
    return world.isThin
      ? { production: { id: production().id }, contribution: { id, ...fields } }
      : { production: production(), contribution: find(id) };
  };

  const answers: Partial<Record<Call, (request: Record<string, unknown>) => object>> = {
    create: () => {
      world.productions += 1;
      return { production: production() };
    },
    // The order matters: the ended record is built while the webinar is still set, so the answer
    // carries it, and later records do not. The counter stays, so the id changes only with the
    // next `create`. The number of terminated sessions is 1, however many there were.
    end: () => {
      world.contributions = [];
      world.invites = [];
      const ended = { ...production(), status: 'ended' };
      world.webinar = undefined;
      return { production: ended, terminatedContributions: 1 };
    },
    // Answers for whichever id was asked. With 404 in `told`, the reply is a refusal with status
    // 404; with 0 it is a refusal without a status. An object in `told` is spread last and so
    // overrides the usual fields, for example with `status: 'ended'`.
    listContributions: ({ productionId }) => {
      const said = told.get(productionId);
      if (typeof said === 'number') return { ok: false, status: said || undefined, message: 'Not now.' };
      return { production: { ...production(), id: productionId, ...said }, contributions: world.contributions };
    },
    listInvites: () => ({ production: production(), invites: world.invites }),
    // Numbers come from the length of the list. Revoked invites stay in it, so after `i1` is
    // revoked the next one is still `i2`; after `end` the count starts again at `i1`. The link is
    // part of this answer only and is missing from `listInvites`.
    createInvite: ({ name, invitee, webinarRole }) => {
      const number = world.invites.length + 1;
      const role = webinarRole ? { webinarRole: webinarRole as WebinarRole } : {};
      const times = { createdAt: `2026-01-0${number}`, expiresAt: `2100-01-0${number}` };
      const invite = invited({ id: `i${number}`, name: String(name), ...times, ...role });
      world.invites.push({ ...invite, ...(invitee ? { invitee: { userId: 'u' } as ListedInvite['invitee'] } : {}) });
      return { production: production(), invite: { ...invite, universalLink: `https://a.test/${invite.id}` } };
    },
    revokeInvite: ({ inviteId }) => {
      world.invites = world.invites.map((one) => (one.id === inviteId ? { ...one, status: 'revoked' } : one));
      return { production: production() };
    },
    setContributionAdmission: ({ contributionId, status }) =>
      change(contributionId, { admissionStatus: status as 'approved' }),
    setContributionTally: ({ contributionId, tallyState }) =>
      change(contributionId, { tallyState: tallyState as 'preview' }),
    // A field that is absent from the request leaves its setting alone: `audioMuted: false` alone
    // writes `remoteAudioMuted: false` and does not touch `controls`.
    setContributionControls: ({ contributionId, audioMuted, videoMuted }) =>
      change(contributionId, {
        ...(audioMuted !== undefined && { remoteAudioMuted: audioMuted === true }),
        ...(videoMuted !== undefined && { controls: { videoMuted: videoMuted === true } }),
      }),
    // The production id and token are taken out so that they do not end up in the room. Without a
    // `state` in the request the earlier one stays: once it is `closed`, a change to another
    // setting leaves it `closed` and `enabled` false.
    configureWebinar: ({ productionId: _productionId, token: _token, ...settings }) => {
      const { state = world.webinar?.state } = settings as WebinarRoom;
      world.webinar = { ...world.webinar, ...settings, state, enabled: state !== 'closed' };
      return { production: production() };
    },
    // Either answer to a share request, yes or no, clears the request.
    setParticipantWebinar: ({ contributionId, role, canUnmute, answerShare }) =>
      change(contributionId, {
        ...(role !== undefined && { webinarRole: role as string }),
        ...(canUnmute !== undefined && { permissions: { canUnmute } }),
        ...(answerShare !== undefined && { shareRequestedAt: null }),
      }),
    // Looks the record up before removing it, because the answer still has to contain it. For an
    // unknown id nothing is removed.
    revokeContribution: ({ contributionId }) => {
      const contribution = find(contributionId);
      world.contributions = world.contributions.filter((one) => one !== contribution);
      return { production: production(), contribution };
    },
    listBackstageMessages: ({ contributionId }) => ({
      messages: contributionId ? world.hostMessages : world.messages,
    }),
    // Does not add the message to `world.messages`; a test that expects it in the next list has to
    // put it there.
    sendBackstageMessage: ({ text }) => ({ message: { id: 'own', body: text, sender: { role: 'owner' } } }),
  };
  const host = Object.fromEntries(
    Object.entries(answers).map(([name, answer]) => [
      name,
      async (request: Record<string, unknown>) => {
        const call = name as Call;
        // Logged before anything else, so `countOf` includes calls that fail or are still held.
        world.asked.push(call);
        // A failing call skips its handler, so `world` stays as it was. An answer with its own
        // `ok: false` overrides the `ok: true` in front of it.
        const message = world.failing.get(call);
        // The answer is made now, even if it arrives later.
        const given =
          message === undefined ? { ok: true, ...answer(request) } : { ok: false, message, status: world.refusedAs };
        const waiting = world.held.get(call);
        // Several calls can wait under one name; `release` lets them all go.
        if (waiting) await new Promise<void>((arrives) => waiting.push(arrives));
        return given;
      },
    ]),
  );

  // `more` comes last and replaces whole members: a test that passes its own `production` gets
  // none of the logging, failing or holding above.
  const bridge = {
    production: host,
    admission: {
      notify: async (notice: AdmissionNotice) => {
        world.notice = notice;
        return { ok: true };
      },
      clear: async () => {
        world.notice = null;
        return { ok: true };
      },
      onAction: (listener: (given: Answer) => void) => {
        listeners.push(listener);
        return () => {};
      },
    },
    roomEvents: {
      subscribe: async () => ({ ok: true, vero: false }),
      unsubscribe: async () => ({ ok: true }),
      onChanged: (listener: (change: object) => void) => {
        // The id is read when the event fires, so it names the current production even if the
        // guests subscribed during an earlier one.
        world.changed = (kind) => listener({ productionId: production().id, kind });
        return () => {};
      },
      onVero: (listener: (notice: object) => void) => {
        world.liveness = (vero) => listener({ productionId: production().id, vero, presence: vero });
        return () => {};
      },
    },
    ...more,
  } as unknown as VarNeloBridge;

  const store = createStore<StudioState>({ ...createDefaultStudioState(null), ...start });
  // Pass the same map to a second call to play a page that has been reloaded. `set` is bound
  // because a `Map` method fails without its map.
  const storage = { getItem: (key: string) => kept.get(key) ?? null, setItem: kept.set.bind(kept) };
  const vero = createStore({ composition: emptyComposition(store.getState()), outgoing: [] } as unknown as OnAir);
  const groups = new Map<string, string>();
  // Writes to the channel in both lists, wherever it exists. An unknown name creates nothing.
  const setChannel = (name: string, fields: object) =>
    store.update((state) => {
      const changed = (channels: StudioState['channels']) =>
        channels[name] ? { ...channels, [name]: { ...channels[name], ...fields } } : channels;
      return { ...state, channels: changed(state.channels), restingChannels: changed(state.restingChannels) };
    });
  const canvas = createCanvas({
    store,
    previews: createCanvasPreviews(new EventTarget() as Window),
    addLog: () => {},
    captures: { share: () => true, streamOf: () => null },
  });
  const guests = createGuests({
    store,
    changeHistory: canvas.changeHistory,
    feeds: {
      sources: createStore({}),
      setTrack: () => {},
      setResting: () => {},
      // Until a test sets `lastPictureAtMs`, the last picture is infinitely old.
      heldFrame: () => ({ generation: 1, sequence: 1, timestampUs: 0, arrivedAtMs: world.lastPictureAtMs }),
    },
    program: {
      onAir: vero,
      // Changes only the composition in `vero`; the canvas in `store` keeps its layer.
      takeOffAir: (layerId) =>
        vero.update(({ composition, ...rest }) => {
          const remoteSources = composition.remoteSources.filter(({ id }) => id !== layerId);
          return { ...rest, composition: { ...composition, remoteSources } };
        }),
      // Throws so that a test which unexpectedly gets as far as drawing does not pass unnoticed.
      createReturnRenderer: () => {
        throw new Error('Nothing is drawn here.');
      },
    },
    sound: {
      tapGuestBus: () => null,
      isRoomClosed: () => store.getState().channels.Master?.muted === true,
      tapMaster: () => {
        throw new Error('Nothing is heard here.');
      },
      mixer: {
        channels: {
          recall: (name) => store.getState().channels[name] ?? store.getState().restingChannels[name],
          update: setChannel,
          setMuted: (name, muted) => setChannel(name, { muted }),
        },
      },
      guestGroups: {
        followGroup: () => {},
        // Uses the first invite id alone, and a bus that already has a group keeps it. If this
        // runs before `welcome`, the link's group wins and `welcome` returns undefined; otherwise
        // the bus is in `backstage`.
        keepLinkGroup: (bus, [inviteId = '']) => {
          const group = world.landing.get(inviteId);
          if (group && !groups.has(bus)) groups.set(bus, group);
        },
        handOn: (before, now) => {
          const group = groups.get(before);
          if (group) groups.set(now, group);
        },
        welcome: (bus) => {
          if (groups.has(bus)) return undefined;
          groups.set(bus, 'backstage');
          return { id: 'backstage', label: 'Backstage' } as ReturnType<Sound['guestGroups']['welcome']>;
        },
      },
      actions: { injectGuestTrack: () => {}, setEncoderTrack: () => {} },
    },
    bridge,
    capabilities: { remoteContributionInvites: true },
    storage: storage as unknown as Storage,
    userId: 'ines',
    token: () => 'token',
    mediaOrigin: 'https://media.test',
    notices: createNotices(store),
    addLog: (line) => world.log.push(line),
    onTokenRefused: () => {},
    setLandingGroup: (inviteId, group) => world.landing.set(inviteId, group),
    askForNickname: (request) => {
      // Kept instead of answered, so the test decides when to call `onReady`.
      world.nicknameAsked = request;
    },
    showScreens: () => world.showScreens(),
    ring: async () => {
      world.rings += 1;
    },
  });

  return {
    world,
    store,
    canvas: canvas.actions,
    guests,
    /** The groups that Studio has given to guests on their arrival, by bus. */
    groups,
    vero,
    // Takes a copy, so later edits in `store` do not show in `vero` until the next call.
    take: () => vero.update((before) => ({ ...before, composition: cloneComposition(store.getState()) })),
    /** Somebody asks to join. */
    arrive: (id: string, fields: Partial<ContributionRecord> = {}) => {
      // The record must be in the list before the event, since the event itself carries only a
      // production id and a kind.
      world.contributions.push({ id, label: id, status: 'vero', admissionStatus: 'pending', ...fields });
      world.changed('people');
    },
    // Call this before the request it should delay, and release it before holding the same call
    // again, because a new hold starts with an empty list of waiting answers.
    hold: (call: Call) => world.held.set(call, []),
    release: async (call: Call) => {
      for (const arrives of world.held.get(call) ?? []) arrives();
      world.held.delete(call);
      // Advancing by zero lets pending promises and due timers run, so the caller has usually
      // handled the answer when this returns.
      await vi.advanceTimersByTimeAsync(0);
    },
    countOf: (call: Call) => world.asked.filter((name) => name === call).length,
    // Relays of guests carry a prefix: after `arrive('a')`, look for `a` here, not `production:a`.
    relay: (id: string) => store.getState().relays.find((relay) => relay.id === `production:${id}`),
  };
};
