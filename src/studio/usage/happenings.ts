import type { Composition } from '../composition';
import { isBroadcasting, type Store, type StudioState, watch, watchFields } from '../runtime';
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

/** Some sources come past every button: what is new is what no canvas has had before. */
const tellOfSources = (store: Store<StudioState>, isLoadingPreset: () => boolean, tell: Tell) => {
  const state = store.getState();
  const known = new Set(
    [state, ...state.scenes.map(({ composition }) => composition)].flatMap((canvas) =>
      sourcesOn(canvas).map(({ source }) => source.id),
    ),
  );
  return watchFields(store, LISTS, (now) => {
    const isArrival = !isLoadingPreset();
    for (const { source, props } of sourcesOn(now)) {
      if (known.has(source.id)) continue;
      known.add(source.id);
      if (isArrival && !source.mediaOwnerId) tell({ name: 'source.added', props });
    }
  });
};

/** One broadcast lasts through all its recoveries, until nothing goes out any more. */
const tellOfBroadcasts = (store: Store<StudioState>, tell: Tell) => {
  const isRecovering = ({ recoveryBanner }: StudioState) => recoveryBanner?.phase === 'recovering';
  // A page that takes over a broadcast finds it confirmed.
  let isConfirmed = isBroadcasting(store.getState()) && !store.getState().isStartingVero;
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
      if (isOn) return;
      const reason = store.getState().veroEndReason;
      if (isConfirmed) tell({ name: 'vero.stopped', props: { reason: reason || 'ended' } });
      else if (reason === 'USER_STOPPED') tell({ name: 'vero.canceled', props: {} });
      else tell({ name: 'vero.failed', props: { reason: reason || 'pipeline_failed', during: 'start' } });
      isConfirmed = false;
    }),
  ];
  return () => {
    for (const stop of stops) stop();
  };
};

/** The show in which this Studio is a guest. */
export const joinedShow = ({ contributorSession: { phase, contributionId } }: StudioState): string =>
  phase === 'vero' ? contributionId : '';

type Given = { store: Store<StudioState>; isLoadingPreset: () => boolean; tell: Tell };

/** What happens in the Studio whoever has asked for it. */
export const watchHappenings = ({ store, isLoadingPreset, tell }: Given) => {
  let lastShow = '';
  const stops = [
    tellOfSources(store, isLoadingPreset, tell),
    tellOfBroadcasts(store, tell),
    watch(
      store,
      ({ activeScene }) => activeScene,
      () => !isLoadingPreset() && tell({ name: 'scene.switched', props: {} }),
    ),
    watch(
      store,
      ({ isRecordingLocal }) => isRecordingLocal,
      (isOn) => tell({ name: isOn ? 'recording.started' : 'recording.stopped', props: {} }),
    ),
    watch(store, joinedShow, (contributionId) => {
      // A connection that comes back is no other show.
      if (!contributionId || contributionId === lastShow) return;
      lastShow = contributionId;
      tell({ name: 'guest.joined', props: { kind: 'guest' } });
    }),
  ];
  return () => {
    for (const stop of stops) stop();
  };
};
