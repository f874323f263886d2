/*
 * Turns repeated reports about one graph into log lines, by comparing each report with what was
 * last written. Routes are compared as one line of text, and faders by gain and mute, with a wait
 * until they rest. Clock losses are logged one by one and also collected for a summary each
 * minute. The timers start with the log itself, so its owner must call `stop` when the graph goes.
 */
import { type ChannelMap, MASTER_CHANNEL, type StudioAudioChannel, UNITY_FADER } from '../channels';
import { channelGain } from '../model/gainLaw';
import { MASTER_BUS } from '../model/routing';
import { isSilent, soloedChannelOf } from '../model/solo';
import type { ClockLoss } from './clockLoss';
import { MONITOR_BUS } from './mixerEngine';
import type { BroadcastRoute } from './routes';
import { shortId } from './sourceLog';

/** If the page was this late, too, more than the audio thread was held up. */
const PAGE_IS_LATE_MS = 100;
/** A held arrow key moves a fader thirty times a second, so only its final position is logged. */
const RESTS_AFTER_MS = 500;
/**
 * Both the interval of the summary and the divisor of its ppm share. The `60s` in the text is
 * fixed and has to match.
 */
const MINUTE_MS = 60_000;

/**
 * Gives one name or none, so that `flatMap` leaves out a route that reaches neither Master nor the
 * monitor. Part of the input's id is included, so a channel that gets another input reads as a
 * changed routing.
 */
const describeRoute = ({ id, type, input, sends }: BroadcastRoute): string[] => {
  const name = `${id}[${type}#${input.id.slice(0, 8)}]`;
  if (sends.includes(MASTER_BUS)) return [name];
  return sends.includes(MONITOR_BUS) ? [`${name}(monitor only)`] : [];
};

/** The channels that bring each sound to the audience. */
const channelsByTrack = (routes: readonly BroadcastRoute[]): ReadonlyMap<string, string[]> => {
  // Keyed by the input's id: if `Mic` and `Desk` both bring `same-track`, its entry is [`Mic`,
  // `Desk`], in the order of the routes.
  const channelsOf = new Map<string, string[]>();
  for (const { id, input, sends } of routes)
    if (sends.includes(MASTER_BUS)) channelsOf.set(input.id, [...(channelsOf.get(input.id) ?? []), id]);
  return channelsOf;
};

/**
 * `routes` is how many channels bring this same input to Master, so 1 is the normal case. A
 * channel without an entry in the state is shown at unity gain.
 */
const entryLine = ({ id, type, input }: BroadcastRoute, channels: ChannelMap, routes: number) => {
  const channel = channels[id];
  const deviceId = input.track?.getSettings().deviceId;
  return (
    `[audio-routing] channelId=${id} type=${type} sourceId=${shortId(channel?.sourceId)} trackId=${shortId(input.id)} ` +
    `deviceId=${shortId(deviceId)} muted=${isSilent(channels, id)} soloed=${soloedChannelOf(channels) === id} ` +
    `gain=${channel?.gain ?? UNITY_FADER} routeCount=${routes}`
  );
};

/** Warns of a sound that reaches the audience twice: it is louder than its fader says, and sounds hollow. */
const duplicateLines = (channelsOf: ReadonlyMap<string, string[]>): string[] =>
  [...channelsOf]
    .filter(([, ids]) => ids.length > 1)
    .map(
      ([track, ids]) =>
        `[audio-routing] WARNING the same track ${shortId(track)} enters Master ${ids.length} times (duplicate route): ${ids.join(', ')}.`,
    );

/**
 * `measure` is a function because the line may be written half a second after the call, and must
 * show the gain of that moment.
 */
type Fader = {
  channel: StudioAudioChannel;
  target: number;
  /** What the graph really does now. */
  measure: () => { actual: number; level: number };
};

/**
 * False if nothing was logged before: the missing gain differs from any number, so `one.muted` is
 * not reached.
 */
const isSame = (one: StudioAudioChannel | undefined, { gain, muted }: StudioAudioChannel): boolean =>
  one?.gain === gain && one.muted === muted;

/** Writes to the event log what has changed in one graph, and on air, what its clock has lost in each minute. */
export const createMixLog = (addLog: (line: string) => void, debugMode: string, isOnAir: () => boolean) => {
  /** The faders as they were last logged. */
  const faders = new Map<string, StudioAudioChannel>();
  // Positions that wait to be logged, each with its timer. A name is here only until its line is
  // due or a mute overtakes it.
  const moving = new Map<string, { channel: StudioAudioChannel; rests: ReturnType<typeof setTimeout> }>();
  // Undefined until the first call, so that even an initial `silence` is logged.
  let routing: string | undefined;
  // Which input each channel brought to Master when the routing last changed.
  let heard = new Map<string, string>();
  let screenWaits = false;
  /** What the mix has lost in this minute, by kind. */
  let losses: { kind: string; lostMs: number }[] = [];

  // The losses are emptied off air, too, so a broadcast does not inherit those of earlier minutes.
  const tellMinute = () => {
    const lostMs = losses.reduce((sum, loss) => sum + loss.lostMs, 0);
    const kinds = [...new Set(losses.map(({ kind }) => kind))].map(
      (kind) => `${kind}=${losses.filter((loss) => loss.kind === kind).length}`,
    );
    const share = `${Math.round((lostMs / MINUTE_MS) * 1e6)}ppm`;
    if (isOnAir())
      addLog(
        `[audio-clock] 60s: lost=${Math.round(lostMs)}ms (${share}) losses=${losses.length} [${kinds.join(' ') || 'none'}]`,
      );
    losses = [];
  };
  const minutes = setInterval(tellMinute, MINUTE_MS);

  const tellFader = (name: string, { channel, target, measure }: Fader) => {
    const before = faders.get(name);
    // Comes before the comparison, so a fader that ends where it was last logged, e.g. 30, 31, 30,
    // also stops waiting although it gets no line.
    moving.delete(name);
    if (isSame(before, channel)) return;
    faders.set(name, channel);
    const { actual, level } = measure();
    const gain = actual.toFixed(3);
    const meter = level.toFixed(3);
    const measured =
      name === MASTER_CHANNEL
        ? `actualMasterGainNodeValue=${gain} postMasterMeter=${meter} lastGainWriter=user`
        : `actualUserGainNodeValue=${gain} actualAutomationGainNodeValue=1.000 effectiveCombinedGain=${gain} postUserChannelMeter=${meter} lastGainWriter=user lastGainWriterReason=${channel.muted ? 'user-mute' : 'user-fader'}`;
    addLog(
      `[audio:fader] channel=${name} requestedUiGain=${channel.gain} muted=${channel.muted ? 'on' : 'off'} normalizedUserGain=${target.toFixed(3)} ${measured}`,
    );
    // The first line of a fader has no earlier state, so there is no change to report.
    if (!before) return;
    const unchanged = 'amplitude only; A/V timing baseline unchanged';
    if (before.muted !== channel.muted) {
      addLog(
        `[av-sync:event] channel=${name} ${channel.muted ? 'muted' : 'unmuted'} - ${unchanged} (avSyncController=program-converging-live).`,
      );
    }
    // Compares only zero with not zero. A mute that brings the target to 0 therefore writes this
    // line as well as its own.
    if ((channelGain(before) === 0) !== (target === 0))
      addLog(
        `[av-sync:event] channel=${name} fader ${target === 0 ? 'reached 0' : 'returned above 0'} - ${unchanged}.`,
      );
  };

  return {
    routes: (routes: readonly BroadcastRoute[], channels: ChannelMap) => {
      // Checked before the early return below, because the routing text does not show whether a
      // route is held back. `screenWaits` limits the message to once per wait.
      const waits = routes.some(({ type, isHeldBack }) => type === 'screen-audio' && isHeldBack);
      if (waits && !screenWaits) {
        addLog(
          '[audio:routing] Desktop audio is present in Preview but NOT committed to Vero - the meter shows input; it is not routed to Master until CUT/FADE.',
        );
      }
      screenWaits = waits;
      const now = routes.flatMap(describeRoute).join(' + ') || 'silence';
      if (now === routing) return;
      routing = now;
      if (debugMode !== 'all') {
        addLog(
          `[audio] WARNING development audio debug routing is active: only "${debugMode}" sources are in the broadcast mix.`,
        );
      }
      addLog(`[audio:routing] Master <- ${now}`);
      const channelsOf = channelsByTrack(routes);
      const before = heard;
      heard = new Map([...channelsOf].flatMap(([track, ids]) => ids.map((id) => [id, track] as const)));
      // Only channels new to Master or with another input get a line. When `Late` joins `Mic` and
      // `Desk`, those two stay quiet.
      for (const route of routes)
        if (heard.has(route.id) && heard.get(route.id) !== before.get(route.id))
          addLog(entryLine(route, channels, channelsOf.get(route.input.id)?.length ?? 0));
      for (const warning of duplicateLines(channelsOf)) addLog(warning);
    },

    /** Called when the audience has heard a gap or a click. */
    lost: ({ lostMs, pageLateMs }: ClockLoss) => {
      // Exactly 100 ms still counts as `render-behind`.
      const kind = pageLateMs > PAGE_IS_LATE_MS ? 'renderer-delay' : 'render-behind';
      losses.push({ kind, lostMs });
      const times = `lost=${lostMs.toFixed(1)}ms timerLate=${Math.max(0, pageLateMs).toFixed(1)}ms`;
      const page = `${document.visibilityState}/${document.hasFocus() ? 'focused' : 'unfocused'}`;
      addLog(`[audio-clock] LOSS ${new Date().toISOString()} kind=${kind} ${times} window=${page}`);
    },

    fader: (name: string, fader: Fader) => {
      const { channel } = fader;
      const before = faders.get(name);
      const last = moving.get(name);
      // Compares with the waiting position first. The mix reports all its faders whenever one
      // changes, and a fader at rest must not have its wait restarted by that.
      if (isSame(last?.channel ?? before, channel)) return;
      // Must come before either branch, or the old timer would later log a position that has been
      // passed. On the first report `before` is missing, so its mute counts as changed and it is
      // logged at once.
      clearTimeout(last?.rests);
      // A mute is logged at once, however short it was.
      if (before?.muted !== channel.muted) tellFader(name, fader);
      else moving.set(name, { channel, rests: setTimeout(tellFader, RESTS_AFTER_MS, name, fader) });
    },

    // Positions still waiting are dropped without a line, so no timer measures a graph that has
    // been closed.
    stop: () => {
      clearInterval(minutes);
      for (const { rests } of moving.values()) clearTimeout(rests);
    },
  };
};
