/*
 * Wires one broadcast together: it builds a single `access` object from the caller's dependencies,
 * hands it to the control that starts, recovers and ends the show, and attaches the parts that
 * inform the host, watch ffmpeg and remember the show for a later page. These parts meet in the
 * shared store and machine rather than calling each other. The watchers start as soon as the
 * broadcast is created, so its owner has to call `dispose`, which ends the show first and detaches
 * them afterwards.
 */
import type { VarNeloBridge } from '../../../bridge/mainWindow';
import { serverUrlMedia } from '../../config/serverEnvironment';
import type { StudioRuntime } from '../../config/studioRuntime';
import type { Chat } from '../chat';
import { isCompositionEmpty } from '../composition';
import type { Destinations } from '../destinations';
import type { Program } from '../program';
import { createArea, patch, type StudioState } from '../runtime';
import { createBroadcastControl } from './broadcastControl';
import { watchFfmpeg } from './ffmpeg/watchFfmpeg';
import { createGoVeroStore } from './goVeroMachine';
import { tellHostOfBroadcast } from './hostPresence';
import { startOwnerWebrtcProgramPublisher } from './publisher/ownerPublisher';
import type { ProgramOutput } from './publisher/programPublisher';
import { connectVeroStreamSocket } from './socket/veroStreamSocket';
import { detectIngestCapabilities } from './start/transport';
import type { StudioAccess } from './studioAccess';
import { createLastShow } from './takeover/lastShow';
import { ENDED, endedText, MICROPHONES_MUTED } from './takeover/longGap';
import { rememberVero } from './takeover/rememberVero';
import type { Moments } from './takeover/showOnAir';
import { createTakeover } from './takeover/takeover';

/**
 * Whatever `createBroadcast` does not take out by name stays in the rest object `given` and is
 * spread into `access`. A member added here therefore reaches each part that receives `access`,
 * unless it is destructured too.
 */
type Given = Pick<StudioAccess, 'store' | 'session' | 'notices' | 'addLog'> & {
  userId: string;
  bridge: VarNeloBridge;
  runtime: StudioRuntime;
  program: Pick<Program, 'onAir' | 'createBroadcastRenderer'>;
  /** The sources that deliver a picture, by id. */
  captured: () => Readonly<Record<string, unknown>>;
  sound: Pick<ProgramOutput, 'tapMaster' | 'carriesSound'>;
  destinations: Pick<Destinations, 'askForDestination' | 'refreshPlatformAccounts'>;
  chat: Pick<Chat, 'begin' | 'receive'>;
  clearLogs: () => void;
  /** The show is over, also for guests. */
  onShowEnded: () => void;
  moments: Moments;
  hasReceivingGuests: (state: StudioState) => boolean;
  isWebinarOpen: (state: StudioState) => boolean;
  storage: Storage;
};

/** Takes the program on air, keeps it there, and takes it off again. */
export const createBroadcast = ({
  bridge,
  runtime,
  program,
  sound,
  destinations,
  chat,
  clearLogs,
  onShowEnded,
  moments,
  hasReceivingGuests,
  isWebinarOpen,
  storage,
  ...given
}: Given) => {
  const { userId, captured, store, addLog } = given;
  // Without a stream bridge the host is an empty object, so its methods have to be called
  // optionally. An end request then gets no answer, which counts as a failure to end.
  const host = bridge.stream ?? {};
  const machine = createGoVeroStore();
  const access = { ...given, host, machine };
  // The functions are passed on without their object, so they must not rely on `sound` as `this`.
  const { tapMaster, carriesSound } = sound;
  const output = { createBroadcastRenderer: program.createBroadcastRenderer, tapMaster, carriesSound };

  const control = createBroadcastControl({
    access,
    capabilities: detectIngestCapabilities(runtime, host, window),
    // Output, host and log are bound here, and a recovery restart comes through this same
    // function, so it publishes from the same program output as the first start.
    startPublisher: (request) => startOwnerWebrtcProgramPublisher({ output, host, addLog }, request),
    connectSocket: (address, handlers) => connectVeroStreamSocket(serverUrlMedia, address, handlers),
    hearAudience: chat.receive,
    askForDestination: destinations.askForDestination,
    checkAccounts: destinations.refreshPlatformAccounts,
    onShowEnded,
    // Runs for the reason `go-live` only. A restart after a failure and a recovery keep the logs
    // and the chat of the show.
    onFreshStart: () => {
      // Clearing comes first, otherwise the line added below would be wiped with the old ones.
      clearLogs();
      chat.begin();
      const { composition } = program.onAir.getState();
      if (store.getState().studioScreenMode === 'studio' && isCompositionEmpty(composition))
        addLog(
          '[live] fresh Go Vero seeded an empty Vero output before encoder startup; Preview stays isolated until TAKE.',
        );
    },
  });
  // Has to exist before the ffmpeg watch, which reports through its `setStreaming`.
  const presence = tellHostOfBroadcast({ store, app: bridge.app, hasReceivingGuests });
  const stopWatchingFfmpeg = watchFfmpeg({ ...access, onRunning: presence.setStreaming });
  const lastShow = createLastShow(storage);
  // `isWanted` turns false once an end is pending, although `isVero` can still be true while the
  // service has not answered.
  const stopRemembering = rememberVero({
    store,
    machine,
    host,
    userId,
    moments,
    lastShow,
    onAir: program.onAir,
    isWanted: control.isWanted,
    isWebinarOpen,
  });

  return {
    machine,
    history: control.history,
    takeOver: createTakeover({
      store,
      captured,
      carriesSound,
      sound: { tapMaster, notices: given.notices },
      findsScreens: bridge.desktop !== undefined,
      program: program.onAir,
      resume: control.takeOver,
    }),
    /** For a start after the whole Studio died on air: no page took over, Vero is empty and microphones are muted. */
    tellIfCutOff: () => {
      const { cutOff } = lastShow;
      if (!cutOff) return;
      const take = store.getState().studioScreenMode === 'studio' ? 'press TAKE, ' : '';
      // The gap is measured with the wall clock, because `performance.now()` starts again with
      // each page. If `seenAt` lies 300,000 ms back, the text is made for a gap of five minutes.
      const ended = endedText(cutOff.title, Date.now() - cutOff.seenAt);
      const message = `${ended} Studio closed while you were on air. To resume, ${take}turn on your microphone, then press GO VERO.`;
      patch(store, { veroFailure: { title: ENDED, message, isOver: true } });
    },
    /** The computer has slept for so long that the show must not go on by itself. */
    endAfterSleep: (ms: number) =>
      control.endAfterSleep(
        `${endedText(store.getState().veroSetup?.streamTitle, ms)} The computer was asleep. ${MICROPHONES_MUTED}`,
      ),
    actions: {
      ...control.actions,
      dismissVeroGap: () => patch(store, { veroGapSeconds: null }),
    },
    // The control's `dispose` is its plain `stop`, so the service is not asked to end the stream
    // and `onShowEnded` is not called.
    dispose: () => {
      // This comes first, while the host is still informed: it must learn of this end, too.
      control.dispose();
      stopRemembering();
      stopWatchingFfmpeg();
      presence.dispose();
    },
  };
};
export type Broadcast = ReturnType<typeof createBroadcast>;
export const useBroadcast = createArea<Broadcast>('broadcast');
