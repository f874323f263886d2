import { createStore, type Readable, type Store, watchFields } from '../../../store';
import type { OnAir } from '../../program';
import type { StudioState } from '../../runtime';
import { MASTER_CHANNEL, type StudioAudioChannel, UNITY_FADER } from '../channels';
import type { Hearing } from '../guests/whoHears';
import { channelGain, faderToGain } from '../model/gainLaw';
import { isSilent } from '../model/solo';
import { watchClock } from './clockLoss';
import { createLevels } from './levels';
import { createMixerEngine, type MixerEngine, MONITOR_BUS } from './mixerEngine';
import { createMixLog } from './mixLog';
import { type BroadcastRoute, fadeSecondsLeft, type HeardChannels, planBroadcastRoutes } from './routes';
import { createSessionReport, type SessionReport } from './sessionReport';
import type { SoundInputs } from './soundInputs';
import { createSourceLog } from './sourceLog';

/**
 * The graph runs on the computer's clock, as the picture does, and has no output device. With one, it would jump with
 * the device's buffer, and again when the browser releases the device after 30 s of silence: a drop-out on air each
 * time. With the smallest buffer, a busy computer loses time; this one delays the monitor by only 10 ms.
 */
const CONTEXT = { sampleRate: 48_000, latencyHint: 'playback', sinkId: { type: 'none' } } as const;
const AT_UNITY: StudioAudioChannel = { gain: UNITY_FADER, muted: false };

export type BusTap = {
  track: MediaStreamTrack;
  /** False while the browser suspends the graph until somebody clicks the page. */
  isRunning: () => boolean;
  dispose: () => void;
};

type Given = {
  store: Store<StudioState>;
  inputs: SoundInputs;
  hearing: Readable<Hearing>;
  onAir: Pick<Store<OnAir>, 'getState' | 'subscribe'>;
  debugMode: string;
  addLog: (line: string) => void;
};

/**
 * The one graph of a window, kept in step with the state, the inputs and what is on air. It lives for as long as an
 * input feeds it or a caller holds it, so the start or end of a broadcast disturbs neither a recording nor the monitor.
 */
export const createMasterMix = ({ store, inputs, hearing, onAir, debugMode, addLog }: Given) => {
  /** Faders that are being dragged. The state changes only when they are released. */
  const sliding = new Map<string, { from: number; to: number }>();
  const holds = new Set<object>();
  const heard = createStore<HeardChannels>({});
  const logSources = createSourceLog(addLog);
  let graph: ReturnType<typeof createGraph> | undefined;
  let instanceId = 0;
  let isLimiting = true;
  let lastReport: SessionReport | undefined;

  const entryOf = (name: string) => store.getState().channels[name] ?? AT_UNITY;
  const faderOf = (name: string) => sliding.get(name)?.to ?? entryOf(name).gain;
  const levels = createLevels((name) => faderToGain(faderOf(name)));

  const createGraph = () => {
    const engine = createMixerEngine(new AudioContext(CONTEXT));
    engine.master.setLimiter(isLimiting);
    instanceId += 1;
    const log = createMixLog(addLog, debugMode, () => store.getState().isVero);
    const clock = watchClock(engine.context, log.lost);
    return {
      engine,
      log,
      clock,
      report: createSessionReport(engine, clock.sums),
      stopMeasuring: levels.follow(engine),
    };
  };

  const releaseGraph = () => {
    if (!graph) return;
    lastReport = graph.report();
    console.info('[VarNelo Vero A/V Session Report]', lastReport);
    graph.stopMeasuring();
    graph.clock.stop();
    graph.log.stop();
    graph.engine.cleanup();
    graph = undefined;
    tellMixer([]);
  };

  const applyChannelGainsToMix = () => {
    if (!graph) return;
    for (const [name, fader] of [...graph.engine.channels, [MASTER_CHANNEL, graph.engine.master] as const]) {
      const channel = { ...entryOf(name), muted: isSilent(store.getState().channels, name) };
      const target = channelGain({ ...channel, gain: faderOf(name) });
      fader.setGain(target);
      const measure = () => ({ actual: fader.actualGain(), level: levels.read(name).level });
      graph.log.fader(name, { channel, target, measure });
    }
    // "Mute Vero" is for the audience. The operator still hears their guests.
    graph.engine.setMonitorGain(channelGain({ gain: faderOf(MASTER_CHANNEL), muted: false }));
  };

  const tellMixer = (routes: readonly BroadcastRoute[]) => {
    const now = Object.fromEntries(
      routes.map(({ id, sends, isHeldBack, isInPreview }) => [
        id,
        { sends: sends.filter((bus) => bus !== MONITOR_BUS), isHeldBack, isInPreview },
      ]),
    );
    heard.update((before) => (JSON.stringify(before) === JSON.stringify(now) ? before : now));
  };

  const reconcileBroadcastSources = () => {
    logSources(inputs.all(), store.getState().channels);
    for (const [name, { from }] of sliding) if (entryOf(name).gain !== from) sliding.delete(name);
    if (holds.size === 0 && inputs.all().size === 0) return releaseGraph();
    graph ??= createGraph();
    const edited = store.getState();
    const plan = planBroadcastRoutes({
      hearing: hearing.getState(),
      relays: edited.relays,
      inputs: inputs.all(),
      shown: onAir.getState().composition,
      edited,
      isMonitoring: edited.monitoringEnabled,
      fadeSeconds: fadeSecondsLeft(onAir.getState()),
      debugMode,
    });
    graph.engine.reconcile(plan.routes, plan.guestBuses);
    tellMixer(plan.routes);
    // A browser that has suspended the mix lets it run once a microphone is open.
    resume();
    graph.log.routes(plan.routes, edited.channels);
    applyChannelGainsToMix();
  };

  const resume = () => {
    if (graph?.engine.context.state === 'suspended') graph.engine.context.resume().catch(() => {});
  };

  /** Creates the graph if there is none, and keeps it until `release` is called. */
  const ensureMasterMixGraph = (reason: string): { engine: MixerEngine; release: () => void } | null => {
    if (typeof AudioContext === 'undefined') {
      addLog('[audio] AudioContext is not available. Stream will continue with silent audio.');
      return null;
    }
    if (graph) addLog(`[audio] Master Mix graph REUSED (single owner) reason=${reason} instance=${instanceId}.`);
    graph ??= createGraph();
    const hold = {
      engine: graph.engine,
      release: () => {
        if (holds.delete(hold)) reconcileBroadcastSources();
      },
    };
    holds.add(hold);
    reconcileBroadcastSources();
    resume();
    return hold;
  };

  const stops = [
    // This also follows the channels and the guests.
    hearing.subscribe(reconcileBroadcastSources),
    watchFields(store, ['remoteSources', 'monitoringEnabled'], reconcileBroadcastSources),
    inputs.subscribe(reconcileBroadcastSources),
    onAir.subscribe(reconcileBroadcastSources),
  ];

  return {
    levels,
    heard,
    ensureMasterMixGraph,
    reconcileBroadcastSources,
    engine: () => graph?.engine,
    resume,
    sessionReport: () => graph?.report() ?? lastReport,
    /** `null` if there is no such bus, e.g. before a guest is admitted. */
    tapBus: (busId: string, reason: string): BusTap | null => {
      const hold = ensureMasterMixGraph(reason);
      const tap = hold?.engine.tap(busId);
      if (!hold || !tap) {
        hold?.release();
        return null;
      }
      return {
        track: tap.track,
        isRunning: () => hold.engine.context.state !== 'suspended',
        dispose: () => {
          if (holds.has(hold)) tap.end();
          hold.release();
        },
      };
    },
    slideFader: (name: string, to: number) => {
      sliding.set(name, { from: entryOf(name).gain, to });
      applyChannelGainsToMix();
    },
    /** Returns the positions of the faders that are being dragged. From now on they count as released. */
    takeSlidFaders: (): [name: string, gain: number][] => {
      const slid = [...sliding].map(([name, { to }]): [string, number] => [name, to]);
      sliding.clear();
      return slid;
    },
    setMasterLimiter: (isOn: boolean) => {
      isLimiting = isOn;
      graph?.engine.master.setLimiter(isOn);
    },
    dispose: () => {
      for (const stop of stops) stop();
      holds.clear();
      releaseGraph();
    },
  };
};
export type MasterMix = ReturnType<typeof createMasterMix>;
