/*
 * Builds a studio runtime that lets real components render from sample data. `createSampleRuntime`
 * makes a store from the default state and the given one, lets the caller stand in its own
 * services, and then fills the remaining areas with small substitutes. `SampleStudio` is the
 * ready-made form for components: it adds the settings, account, broadcast and destinations
 * services and provides the runtime to its children.
 */
import { type ReactNode, useState } from 'react';
import { readStudioCapabilities } from '../config/studioCapabilities';
import { createStore, derive, type Store } from '../store';
import { useAccount } from '../studio/account';
import { useBroadcast } from '../studio/broadcast';
import { useCapture } from '../studio/capture';
import { cloneComposition } from '../studio/composition';
import { useContributor } from '../studio/contributor';
import { createDestinations, useDestinations } from '../studio/destinations';
import { useGuests } from '../studio/guests';
import { useMedia } from '../studio/media';
import { useProgram } from '../studio/program';
import { useProjects } from '../studio/projects';
import { useRecording } from '../studio/recording';
import {
  type Area,
  createNotices,
  createRuntime,
  createSettingsDialog,
  type StudioRuntime,
  StudioRuntimeProvider,
  type StudioState,
  useDialogs,
  useNotices,
  useSettingsDialog,
} from '../studio/runtime';
import { useCanvas } from '../studio/scenes';
import { useSound } from '../studio/sound';
import { hearingOf } from '../studio/sound/hearing.fixture';
import { useSourceDialogs } from '../studio/sources';
import { createDefaultStudioState } from '../studio/studioState';
import { useWatermark } from '../studio/watermark';
import { useWebOverlays } from '../studio/webOverlays';

/**
 * Makes every member optional at all depths but keeps functions whole. A sample may thus give `{
 * actions: { dismissVeroGap } }` without the other actions of that area.
 */
type Part<Whole> = Whole extends (...given: never[]) => unknown ? Whole : { [Name in keyof Whole]?: Part<Whole[Name]> };
type StandIn = <Service extends object>(area: Area<Service>, service: Part<Service>) => void;

/**
 * Areas that can do with an empty `actions`. Notices and the program are not listed, because their
 * substitutes need more and are set by themselves in `createSampleRuntime`.
 */
const AREAS = [
  useAccount,
  useBroadcast,
  useCanvas,
  useCapture,
  useContributor,
  useDestinations,
  useDialogs,
  useGuests,
  useMedia,
  useProjects,
  useRecording,
  useSettingsDialog,
  useSound,
  useSourceDialogs,
  useWatermark,
  useWebOverlays,
];

/**
 * `getState` below returns this same object each time and `subscribe` never calls back, so a
 * reader that compares by identity sees no change.
 */
const GROUPS = {
  assigned: {},
  linkDefaults: {},
  custom: {},
  labels: {},
  colors: {},
  onAir: {},
  hearsSources: {},
  hearsVoices: {},
  exceptions: {},
  seen: [],
};
/** Many samples show the mixer, which also needs the guest groups. They are empty here. */
const SOUND = {
  guestGroups: { getState: () => GROUPS, subscribe: () => () => {}, getTalkback: () => null },
  isHeardOnceLetIn: () => false,
  heard: createStore({}),
  microphone: { isOpen: () => true, subscribe: () => () => {} },
  processing: createStore({ musicMode: false }),
};

/** A runtime with a given state. `prepare` adds the parts of the services that the sample needs. */
export const createSampleRuntime = (
  state: Partial<StudioState>,
  prepare: (standIn: StandIn, store: Store<StudioState>) => void = () => {},
): StudioRuntime => {
  // Later spreads win, so a sample can override even `startupPhase`. The merge is one level deep:
  // a given `channels` replaces all the default channels.
  const store = createStore<StudioState>({ ...createDefaultStudioState(null), startupPhase: 'ready', ...state });
  const { open, services } = createRuntime(store);
  prepare((area, service) => open(area, { actions: {}, ...service } as never), store);
  services[useNotices.areaName] ??= { actions: createNotices(store) };
  // The composition is taken from the state once, after `prepare`, so changes that `prepare` makes
  // to the store are in it.
  services[useProgram.areaName] ??= {
    actions: {},
    onAir: createStore({ composition: cloneComposition(store.getState()) }),
  };
  for (const { areaName } of AREAS) services[areaName] ??= { actions: {} };
  // Media and sound always get their stores, even when a sample stands in only a part. The
  // sample's members are spread last, so `ClipTransport` keeps its own `transports`.
  services[useMedia.areaName] = { transports: createStore({}), ...(services[useMedia.areaName] as object) };
  // Derived from the store, so what is heard follows the sample's state instead of being set
  // separately.
  const hearing = derive([store], store.getState, hearingOf);
  services[useSound.areaName] = { ...SOUND, hearing, ...(services[useSound.areaName] as object) };
  return { store, services };
};

/** Renders parts of the Studio with a given state. */
export const SampleStudio = ({ state, children }: { state: Partial<StudioState>; children: ReactNode }) => {
  // Built once for each mount. A new `state` prop on a mounted sample has no effect.
  const [runtime] = useState(() =>
    createSampleRuntime(state, (standIn, store) => {
      const notices = createNotices(store);
      const refreshed = async () => {};
      standIn(useSettingsDialog, { actions: createSettingsDialog(store) });
      standIn(useAccount, {
        actions: { refreshAll: refreshed as never, refreshUserProfile: refreshed as never },
        pendingEmail: createStore<undefined>(undefined) as never,
        isRefused: createStore(true),
      });
      standIn(useBroadcast, { actions: { dismissVeroGap: () => {} } });
      // This is the real service over an empty bridge, not a substitute. It shares the sample's
      // store, and what it saves goes to the page's own `localStorage`, which outlasts a reload.
      standIn(
        useDestinations,
        createDestinations({
          store,
          bridge: {},
          capabilities: readStudioCapabilities(),
          userId: '',
          session: () => ({ token: '', user: null }),
          notices,
          addLog: () => {},
          onTokenRefused: () => {},
          storage: window.localStorage,
        }),
      );
    }),
  );
  return <StudioRuntimeProvider runtime={runtime}>{children}</StudioRuntimeProvider>;
};
