import type { VarNeloBridge } from '../../../bridge/mainWindow';
import { serverUrlMedia } from '../../config/serverEnvironment';
import type { StudioRuntime } from '../../config/studioRuntime';
import { hasNoCanvasSources } from '../composition';
import type { Destinations } from '../destinations';
import type { Program } from '../program';
import { patch, type StudioState, watch } from '../runtime';
import { createBroadcastControl } from './broadcastControl';
import { createGoVeroStore } from './goVeroMachine';
import { tellHostOfBroadcast } from './hostPresence';
import { type ProgramOutput, startOwnerWebrtcProgramPublisher } from './publisher/ownerPublisher';
import { connectVeroStreamSocket } from './socket/veroStreamSocket';
import { detectIngestCapabilities } from './start/transport';
import type { StudioAccess } from './studioAccess';
import { awaitSources } from './takeover/awaitSources';
import { rememberVero } from './takeover/rememberVero';
import type { Interrupted } from './takeover/showOnAir';

/** Longer ago, somebody may have taken the silence for the end. */
const GOES_ON_WITHIN_MS = 60_000;
/** What makes one page after the other stop must not throw the audience in and out. */
const MOST_DEATHS = 2;
const STOPPED_ON_AIR = 'The Studio stopped while you were on air. Your program and its destinations are back.';

type Given = Pick<StudioAccess, 'store' | 'session' | 'notices' | 'addLog'> & {
  userId: string;
  bridge: VarNeloBridge;
  runtime: StudioRuntime;
  program: Pick<Program, 'onAir' | 'createBroadcastRenderer'>;
  /** The sources whose pictures arrive, by their ids. */
  captured: () => Readonly<Record<string, unknown>>;
  sound: Pick<ProgramOutput, 'tapMaster' | 'carriesSound'>;
  destinations: Pick<Destinations, 'askForDestination'>;
  clearLogs: () => void;
};

/** Takes the program on air, keeps it there, and takes it off again. */
export const createBroadcast = ({ bridge, runtime, program, sound, destinations, clearLogs, ...given }: Given) => {
  const { userId, captured } = given;
  const { store, addLog } = given;
  const host = bridge.stream ?? {};
  const machine = createGoVeroStore();
  const access = { ...given, host, machine };
  const { tapMaster, carriesSound } = sound;
  const output = { createBroadcastRenderer: program.createBroadcastRenderer, tapMaster, carriesSound };

  const control = createBroadcastControl({
    access,
    capabilities: detectIngestCapabilities(runtime, host, window),
    startPublisher: (request) => startOwnerWebrtcProgramPublisher({ output, host, addLog }, request),
    connectSocket: (address, handlers) => connectVeroStreamSocket(serverUrlMedia, address, handlers),
    askForDestination: destinations.askForDestination,
    onFreshStart: () => {
      clearLogs();
      const { composition } = program.onAir.getState();
      const isEmpty = hasNoCanvasSources(composition) && composition.layerOrder.length === 0;
      if (store.getState().studioScreenMode === 'studio' && isEmpty)
        addLog(
          '[live] fresh Go Vero seeded an empty Vero output before encoder startup; Preview stays isolated until TAKE.',
        );
    },
  });
  const stopTellingHost = tellHostOfBroadcast(store, bridge.app);
  const stopRemembering = rememberVero({
    ...{ store, machine, host, userId },
    onAir: program.onAir,
    isWanted: control.isWanted,
  });

  /** A broadcast that was running is what the operator has chosen, so it goes on by itself, unless it is too late. */
  const takeOver = ({ show, goneForMs, recentDeaths }: Interrupted) => {
    if (!show.isRunning) return;
    if (goneForMs > GOES_ON_WITHIN_MS || recentDeaths > MOST_DEATHS)
      return patch(store, { veroFailure: { message: STOPPED_ON_AIR } });
    const { channels } = store.getState();
    const isReady = awaitSources({
      ...{ channels, captured, carriesSound },
      program: program.onAir.getState().composition,
    });
    control.takeOver(show.veroStartedAt, isReady);
    const openedAt = performance.now();
    const stop = watch(
      store,
      ({ isVero }) => isVero,
      () => {
        stop();
        const seconds = Math.round((goneForMs + performance.now() - openedAt) / 1000);
        given.notices.showNoticeModal({
          title: 'The Studio stopped while you were on air',
          text: `Nothing went out for ${seconds} seconds. Your broadcast has gone on by itself, with the same picture, sound and destinations.`,
        });
      },
    );
  };

  return {
    machine,
    history: control.history,
    takeOver,
    actions: {
      ...control.actions,
      setBroadcastSource: (broadcastSource: StudioState['broadcastSource']) => patch(store, { broadcastSource }),
    },
    dispose: () => {
      // Before the host is no longer told: it must hear of this end too.
      control.dispose();
      stopRemembering();
      stopTellingHost();
    },
  };
};
