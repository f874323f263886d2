import { micInputBoost } from '../model/gainLaw';
import { isGuestBus, MASTER_BUS } from '../model/routing';
import { createSoundIntake } from '../playout/soundIntake';
import { type Bus, createBus, createSend, glide, type Send, STEREO, SWITCHED_AFTER_MS } from './nodes';
import { createProbes, type Probe } from './probes';
import type { Socket, SoundInput } from './soundInputs';

export const MONITOR_BUS = 'monitor';
const FADER_SECONDS = 0.015;
const MASTER_SECONDS = 0.02;

/** How one channel should be connected now. */
export type EngineRoute = {
  id: string;
  type: string;
  input: SoundInput;
  mono: boolean;
  sends: readonly string[];
  /** Guests get the sound before its fader and mute. */
  isBeforeFader: boolean;
  /** How slowly it joins and leaves its buses. */
  fadeSeconds: number;
};

/** A fader that passes on only changes: every command stays in the audio thread's list until its time has passed. */
const createFader = (nodes: GainNode[], timeConstant: number) => {
  let target = 0;
  return (to: number) => {
    if (to !== target) for (const node of nodes) glide(node, to, timeConstant);
    target = to;
  };
};

/** front (mono or stereo, with a microphone's boost) → fader, which starts silent */
const createPath = (from: AudioNode, type: string) => {
  const front = new GainNode(from.context, { ...STEREO, gain: type === 'microphone' ? micInputBoost : 1 });
  const fader = new GainNode(from.context, { gain: 0 });
  from.connect(front).connect(fader);
  return { front, fader };
};

/** input → path → a send for each bus, with a meter before the fader */
const createChannel = (socket: Socket, createProbe: (from: AudioNode) => Probe, { type, input }: EngineRoute) => {
  const plugged = input.plugInto(socket);
  const usual = createPath(plugged.node, type);
  const quick = plugged.quick ? createPath(plugged.quick, type) : usual;
  const ahead = plugged.ahead ? createPath(plugged.ahead, type) : usual;
  const paths = [...new Set([usual, quick, ahead])];
  const probe = createProbe(usual.front);
  const sends = new Map<Bus, Send>();
  /** Those that have joined or left in a slow fade. A cut ends it for them, too. */
  let fading: Send[] = [];

  // The sends before the fader leave the fader closed, so nothing leaks to other buses while the sends change.
  const sendTo = (buses: ReadonlyMap<string, Bus>, { isBeforeFader = false, fadeSeconds = 0 } = {}) => {
    if (fadeSeconds === 0) {
      for (const send of fading) send.finishFade();
      fading = [];
    }
    const forGuests = isBeforeFader ? quick.front : quick.fader;
    const exits: Record<string, AudioNode> = { [MASTER_BUS]: usual.fader, [MONITOR_BUS]: ahead.fader };
    const wanted = new Map([...buses].map(([id, bus]) => [bus, exits[id] ?? forGuests]));
    for (const [bus, send] of sends) {
      if (wanted.get(bus) === send.from) continue;
      send.end(fadeSeconds);
      if (fadeSeconds > 0) fading.push(send);
      sends.delete(bus);
    }
    for (const [bus, from] of wanted) {
      if (sends.has(bus)) continue;
      const send = createSend(from, bus.input, fadeSeconds);
      if (fadeSeconds > 0) fading.push(send);
      sends.set(bus, send);
    }
  };

  return {
    type,
    input,
    sendTo,
    measure: probe.measure,
    setGain: createFader(
      paths.map(({ fader }) => fader),
      FADER_SECONDS,
    ),
    actualGain: () => usual.fader.gain.value,
    setMono: (isMono: boolean) => {
      for (const { front } of paths) front.channelCount = isMono ? 1 : 2;
    },
    end: () => {
      sendTo(new Map());
      probe.end();
      setTimeout(plugged.unplug, SWITCHED_AFTER_MS);
    },
  };
};
type Channel = ReturnType<typeof createChannel>;

/** The audio graph. It decides nothing: `reconcile` gets the routes, and fades to them without a click. */
export const createMixerEngine = (context: AudioContext) => {
  const socket: Socket = { context, intake: createSoundIntake(context) };
  const master = createBus(context, 0);
  const monitor = createBus(context, 0);
  const createProbe = createProbes(context);
  const masterProbe = createProbe(master.output);
  const buses = new Map([
    [MASTER_BUS, master],
    [MONITOR_BUS, monitor],
  ]);
  const channels = new Map<string, Channel>();
  const counts = { removedChannelCount: 0, duplicateRejectionCount: 0, failedAttachCount: 0 };

  /** A guest's bus has no fader of its own: the guest hears each source at the level of that source's fader. */
  const keepGuestBuses = (wanted: readonly string[]) => {
    for (const [id, bus] of buses) {
      if (!isGuestBus(id) || wanted.includes(id)) continue;
      bus.end();
      buses.delete(id);
    }
    for (const id of wanted) if (!buses.has(id)) buses.set(id, createBus(context, 1));
  };

  /**
   * A source feeds only one channel, or it would be heard twice. If it cannot be attached, the channel stays as it is.
   */
  const attach = (route: EngineRoute) => {
    if ([...channels].some(([id, { input }]) => id !== route.id && input.id === route.input.id)) {
      counts.duplicateRejectionCount += 1;
      return;
    }
    try {
      const channel = createChannel(socket, createProbe, route);
      channels.get(route.id)?.end();
      channels.set(route.id, channel);
    } catch (error) {
      counts.failedAttachCount += 1;
      console.error(`[audio] ${route.id} could not be connected to the mix.`, error);
    }
  };

  return {
    ...socket,
    createProbe,
    reconcile: (routes: readonly EngineRoute[], guestBuses: readonly string[]) => {
      keepGuestBuses(guestBuses);
      for (const [id, channel] of channels) {
        if (routes.some((route) => route.id === id)) continue;
        channel.end();
        channels.delete(id);
        counts.removedChannelCount += 1;
      }
      for (const route of routes) {
        if (channels.get(route.id)?.input !== route.input) attach(route);
        const channel = channels.get(route.id);
        channel?.setMono(route.mono);
        channel?.sendTo(new Map([...buses].filter(([bus]) => route.sends.includes(bus))), route);
      }
    },
    channels: channels as ReadonlyMap<string, Pick<Channel, 'type' | 'input' | 'measure' | 'setGain' | 'actualGain'>>,
    master: {
      measure: masterProbe.measure,
      setGain: createFader([master.input], MASTER_SECONDS),
      actualGain: () => master.input.gain.value,
      setLimiter: master.setLimiter,
    },
    setMonitorGain: createFader([monitor.input], MASTER_SECONDS),
    /** Gives each listener a separate track, so that none can end another's. `null` if there is no such bus. */
    tap: (busId: string) => {
      const output = buses.get(busId)?.output;
      if (!output) return null;
      const destination = new MediaStreamAudioDestinationNode(context, STEREO);
      const [track] = destination.stream.getAudioTracks();
      if (!track) return null;
      output.connect(destination);
      return {
        track,
        end: () => {
          output.disconnect(destination);
          track.stop();
        },
      };
    },
    diagnostics: () => ({ ...counts, ...socket.intake.counts() }),
    cleanup: () => {
      for (const channel of channels.values()) channel.end();
      channels.clear();
      socket.intake.dispose();
      context.close().catch(() => {});
    },
  };
};
export type MixerEngine = ReturnType<typeof createMixerEngine>;
