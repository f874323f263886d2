import type { Composition } from '../composition';
import { isWebinarOpen } from '../guests';
import { isBroadcasting, type Store, type StudioState, wasLostForGood, watch, watchFields } from '../runtime';
import { canvasesOf } from '../scenes';
import { hostOf, type Tell, type UsageHappening } from './events';

const LISTS = ['cameraSources', 'screenShares', 'imageLayers', 'mediaSources', 'webSources', 'textSources'] as const;
type Added = Extract<UsageHappening, { name: 'source.added' }>['props'];

const sourcesOn = (canvas: Pick<Composition, (typeof LISTS)[number]>) => [
  ...canvas.cameraSources.map((source) => ({ source, props: { kind: 'camera' } satisfies Added })),
  ...canvas.screenShares.map((source) => ({ source, props: { kind: source.captureKind ?? 'screenShare' } })),
  ...canvas.imageLayers.map((source) => ({ source, props: { kind: 'image' } satisfies Added })),
  ...canvas.mediaSources.map((source) => ({ source, props: { kind: source.kind } })),
  ...canvas.webSources.map((source) => ({
    source,
    props: { kind: 'webOverlay', domain: hostOf(source.url) } as const,
  })),
  ...canvas.textSources.map((source) => ({ source, props: { kind: 'text' } satisfies Added })),
];

/** Sources can appear without a press of a button. A source is new when no canvas has had it before. */
const tellOfSources = (store: Store<StudioState>, isLoadingPreset: () => boolean, tell: Tell) => {
  const known = new Set<string>();
  const learn = (state: StudioState) => {
    for (const canvas of canvasesOf(state)) for (const { source } of sourcesOn(canvas)) known.add(source.id);
  };
  learn(store.getState());
  let { system } = store.getState();
  return watchFields(store, LISTS, (state) => {
    // The sources of a preset or of the other production are not new.
    if (isLoadingPreset() || state.system !== system) learn(state);
    system = state.system;
    for (const { source, props } of sourcesOn(state)) {
      if (known.has(source.id)) continue;
      known.add(source.id);
      if (!source.mediaOwnerId) tell({ name: 'source.added', props });
    }
  });
};

/** A broadcast lasts through all its recoveries, until nothing is sent any more. */
const tellOfBroadcasts = (store: Store<StudioState>, tell: Tell) => {
  const isRecovering = ({ recoveryBanner }: StudioState) => recoveryBanner?.phase === 'recovering';
  // A page that takes over a running broadcast does not report its start again.
  let isConfirmed = isBroadcasting(store.getState()) && !store.getState().isStartingVero;
  const tellOfEnd = (reason: string) => {
    const during = wasLostForGood(store.getState()) ? ({ during: 'vero' } as const) : {};
    if (isConfirmed) tell({ name: 'vero.stopped', props: { reason: reason || 'ended', ...during } });
    else if (reason === 'USER_STOPPED') tell({ name: 'vero.canceled', props: {} });
    else tell({ name: 'vero.failed', props: { reason: reason || 'pipeline_failed', during: 'start' } });
    isConfirmed = false;
  };
  const stops = [
    watch(store, isRecovering, (isOn) => {
      if (!isOn) return;
      isConfirmed = true;
      tell({ name: 'vero.reconnecting', props: {} });
    }),
    watch(
      store,
      ({ isVero }) => isVero,
      (isVero) => {
        if (!isVero || isConfirmed) return;
        isConfirmed = true;
        const { veroDestinationIds, studioScreenMode } = store.getState();
        const props = { destinations: veroDestinationIds.length, twoScreens: studioScreenMode === 'studio' };
        tell({ name: 'vero.confirmed', props });
      },
    ),
    watch(store, isBroadcasting, (isOn) => {
      if (!isOn) tellOfEnd(store.getState().veroEndReason);
    }),
  ];
  return (reason?: string) => {
    for (const stop of stops) stop();
    if (reason && isBroadcasting(store.getState())) tellOfEnd(reason);
  };
};

/** The id of this Studio's contribution while it is a guest in another show. */
export const joinedShow = ({ contributorSession: { phase, contributionId } }: StudioState): string =>
  phase === 'vero' ? contributionId : '';

const SWITCHES = [
  'waitingRoom',
  'joinMuted',
  'attendeesCanUnmute',
  'attendeesCanCamera',
  'micsLocked',
  'everyoneOnStage',
  'audienceSeesVero',
] as const;

/** Reports the state of the webinar's room, once the service has confirmed it. */
const tellOfWebinar = (store: Store<StudioState>, tell: Tell) => {
  const stopWatchingRoom = watch(
    store,
    ({ remoteProduction }) => remoteProduction,
    (now, before) => {
      const isOpen = isWebinarOpen({ remoteProduction: now });
      // A new page finds the room as the one before it left it.
      if (!before || isOpen === isWebinarOpen({ remoteProduction: before })) return;
      tell({ name: isOpen ? 'webinar.opened' : 'webinar.closed', props: {} });
    },
  );
  const stopWatchingSwitches = watch(
    store,
    ({ remoteProduction }) => remoteProduction?.webinar,
    (now, before) => {
      const changed = SWITCHES.filter((name) => now && before && now[name] !== before[name]);
      if (changed.length === 0) return;
      const props = Object.fromEntries(changed.map((name) => [name, now?.[name] === true]));
      tell({ name: 'webinar.configured', props });
    },
  );
  return () => {
    stopWatchingRoom();
    stopWatchingSwitches();
  };
};

type Given = { store: Store<StudioState>; isLoadingPreset: () => boolean; tell: Tell };

/** Reports changes of the state, whatever caused them. */
export const watchHappenings = ({ store, isLoadingPreset, tell }: Given) => {
  let lastShow = '';
  let { system } = store.getState();
  const stopWatchingBroadcasts = tellOfBroadcasts(store, tell);
  const stops = [
    tellOfSources(store, isLoadingPreset, tell),
    tellOfWebinar(store, tell),
    watch(
      store,
      ({ activeScene }) => activeScene,
      () => {
        if (!isLoadingPreset() && store.getState().system === system) tell({ name: 'scene.switched', props: {} });
      },
    ),
    // Watched after the scenes, since each production has its own.
    watch(
      store,
      (state) => state.system,
      (next) => {
        system = next;
        tell({ name: 'system.switched', props: { to: next === 'varbinar' ? 'varbinar' : 'varnelo' } });
      },
    ),
    watch(
      store,
      ({ isRecordingLocal }) => isRecordingLocal,
      (isOn) => tell({ name: isOn ? 'recording.started' : 'recording.stopped', props: {} }),
    ),
    watch(store, joinedShow, (contributionId) => {
      // A restored connection is the same show.
      if (!contributionId || contributionId === lastShow) return;
      lastShow = contributionId;
      const isWebinar = store.getState().contributorSession.production?.webinar?.enabled === true;
      tell({ name: 'guest.joined', props: { kind: isWebinar ? 'webinar' : 'guest' } });
    }),
  ];
  /** Pass a reason if a running broadcast ends with the Studio. Without one, another page may take it over. */
  return (reason?: string) => {
    for (const stop of stops) stop();
    stopWatchingBroadcasts(reason);
  };
};
