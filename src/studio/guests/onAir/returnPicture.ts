import type { IngestAuthorization } from '../../../../bridge/broadcast/stream';
import { readStudioCapabilities } from '../../../config/studioCapabilities';
import { type Store, watch } from '../../../store';
import { clampAudioBitrate, describeSentPicture, outboundEntries } from '../../broadcast';
import { type Composition, clamp, isLayerSeen } from '../../composition';
import type { Program } from '../../program';
import { isSharedScreen, type RelayRecord } from '../../remote';
import type { StudioState } from '../../runtime';
import type { Sound } from '../../sound';
import { applySenderEncodingLimits, entriesOf, publishWhip, type StatsEntry } from '../../webrtc';
import type { Attempt } from './keepConnected';
import { pictureReport } from './pictureReport';

type Bus = 'program' | 'preview';
export type PictureTarget = {
  url: string;
  authorization: IngestAuthorization;
  iceServers: RTCIceServer[];
  isForAudience?: boolean;
};

const KBPS = 1500;
const HALF_KBPS = 600;
const READ_EVERY_MS = 1000;
const READS_PER_LINE = 60;
const READS_PER_REPORT = 10;

/** 720p at half the frame rate of the show is enough, because guests see it beside their own camera. */
export const returnPictureShape = ({ quality }: Pick<StudioState, 'quality'>, scale = 1) => {
  const long = 1280 * scale;
  const short = 720 * scale;
  const isPortrait = quality.orientation === 'portrait';
  return {
    width: isPortrait ? short : long,
    height: isPortrait ? long : short,
    fps: clamp(Math.round((Math.round(quality.fps) || 30) / 2), 15, 30),
  };
};

/** The audience gets the size and rate of the show, with its sound. */
const audienceFormat = ({ quality }: StudioState) => {
  const isLarge = Math.max(...quality.resolution.split('x').map(Number)) >= 1920;
  const [long, short] = isLarge ? [1920, 1080] : [1280, 720];
  const isPortrait = quality.orientation === 'portrait';
  return {
    shape: {
      width: isPortrait ? short : long,
      height: isPortrait ? long : short,
      fps: clamp(Math.round(quality.fps) || 30, 15, 30),
    },
    kbps: Math.round(quality.videoBitrate) || (isLarge ? 5500 : 3500),
    soundKbps: clampAudioBitrate(quality.audioBitrate),
  };
};
const guestsFormat = (state: StudioState) => ({ shape: returnPictureShape(state), kbps: KBPS, soundKbps: 0 });

/** While a screen is shown, keep the resolution so that text stays readable. Faces may get softer. */
const keepsResolution = ({ screenShares, remoteSources }: Composition, relays: readonly RelayRecord[]): boolean =>
  screenShares.some(isLayerSeen) ||
  remoteSources.some(
    (layer) => isLayerSeen(layer) && relays.some((relay) => relay.id === layer.relayId && isSharedScreen(relay)),
  );

type Given = {
  store: Store<StudioState>;
  program: Pick<Program, 'onAir' | 'createReturnRenderer'>;
  sound: Pick<Sound, 'tapMaster'>;
  /** Tells the service how well the audience's picture is sent. */
  report: (stats: Record<string, unknown>) => void;
  addLog: (line: string) => void;
};

/** With two screens, guests see Preview until the first TAKE, because Vero is empty. */
export const returnBusOf = ({ studioScreenMode, programTakeEpoch }: StudioState): Bus =>
  studioScreenMode === 'single' || programTakeEpoch > 0 ? 'program' : 'preview';

/** A smaller picture of the show for one guest's connection. It ends with `signal`. */
export const openHalfPicture = ({ program, store }: Pick<Given, 'program' | 'store'>, signal: AbortSignal) => {
  const state = store.getState();
  const renderer = program.createReturnRenderer({ bus: returnBusOf(state), ...returnPictureShape(state, 0.5) });
  signal.addEventListener('abort', renderer.stop);
  return { renderer, kbps: HALF_KBPS };
};

/** Publishes one picture of the show for all guests, or, with the show's sound, for the audience of a webinar. */
export const publishReturnPicture = async (
  { store, program, sound, report, addLog }: Given,
  { url, authorization, iceServers, isForAudience }: PictureTarget,
  { signal, lost }: Attempt,
): Promise<void> => {
  const formatNow = () => (isForAudience ? audienceFormat : guestsFormat)(store.getState());
  const { shape, ...first } = formatNow();
  let rates = first;
  let bus = returnBusOf(store.getState());
  const open = () => program.createReturnRenderer({ bus, ...shape });
  const tap = isForAudience ? sound.tapMaster('webinar') : undefined;
  if (tap) signal.addEventListener('abort', tap.dispose);
  let renderer = open();
  signal.addEventListener('abort', () => renderer.stop());
  const preference = (): RTCDegradationPreference =>
    keepsResolution(program.onAir.getState().composition, store.getState().relays) ? 'maintain-resolution' : 'balanced';
  let applied = preference();
  const publication = await publishWhip(
    {
      whipUrl: url,
      authorization,
      iceServers,
      video: { maxBitrateKbps: rates.kbps },
      ...(tap && { audio: { sampleRate: 48_000, channels: 2, bitrateKbps: rates.soundKbps } }),
    },
    {
      stream: new MediaStream([renderer.track, ...(tap ? [tap.track] : [])]),
      signal,
      preferHardwareH264: true,
      tuneAnswerOpus: tap !== undefined,
      degradationPreference: applied,
      onConnectionStateChange: loseWith(lost, signal),
    },
  );
  signal.addEventListener('abort', () => void publication.stop());
  if (signal.aborted) return void publication.stop();
  loseWhenHungUp(publication.peer, lost, signal);

  const senderOf = (kind: string) => publication.peer.getSenders().find(({ track }) => track?.kind === kind);
  const sender = senderOf('video');
  const send = (track: MediaStreamTrack) => sender?.replaceTrack(track).catch((failure) => lost(String(failure)));
  renderer.onTrackReplaced(send);
  const followBus = async () => {
    const wanted = returnBusOf(store.getState());
    if (wanted === bus) return;
    bus = wanted;
    const before = renderer;
    renderer = open();
    renderer.onTrackReplaced(send);
    await send(renderer.track);
    before.stop();
    addLog("[return] the guests' picture now follows the new program");
  };
  signal.addEventListener('abort', watch(store, returnBusOf, followBus));
  // The first TAKE may have happened while the connection was being made.
  void followBus();
  const stopFollowing = program.onAir.subscribe(() => {
    const degradationPreference = preference();
    if (!sender || degradationPreference === applied) return;
    applied = degradationPreference;
    const kept =
      applied === 'balanced' ? 'balance of size and frames (cameras only)' : 'resolution (a screen is on the stage)';
    applySenderEncodingLimits(sender, { maxBitrateKbps: rates.kbps, degradationPreference }).then(
      () => addLog(`[return] picture under pressure keeps its ${kept}`),
      () => {},
    );
  });
  signal.addEventListener('abort', stopFollowing);
  const followRates = () => {
    const { kbps, soundKbps } = formatNow();
    if (kbps === rates.kbps && soundKbps === rates.soundKbps) return;
    rates = { kbps, soundKbps };
    const soundSender = senderOf('audio');
    Promise.all([
      sender && applySenderEncodingLimits(sender, { maxBitrateKbps: kbps, degradationPreference: applied }),
      soundSender && applySenderEncodingLimits(soundSender, { maxBitrateKbps: soundKbps }),
    ]).catch((failure) => addLog(`[return] the new bitrate is not applied: ${failure}`));
  };
  signal.addEventListener(
    'abort',
    watch(store, ({ quality }) => quality, followRates),
  );
  // It may have changed while the connection was being made.
  followRates();

  let reads = 0;
  let logged: StatsEntry | undefined;
  let reported: readonly StatsEntry[] = [];
  const read = async () => {
    const entries = entriesOf(await publication.getStats());
    const [sent] = outboundEntries(entries, 'video');
    if (!sent || signal.aborted) return;
    renderer.recordSent(sent, rates.kbps);
    reads += 1;
    if (isForAudience && reads % READS_PER_REPORT === 1) {
      const stats = pictureReport(reported, entries);
      const screenOnStage = applied === 'maintain-resolution';
      if (stats)
        report({ ...stats, screenOnStage, degradationPreference: applied, client: readStudioCapabilities().runtime });
      reported = entries;
    }
    if (reads % READS_PER_LINE !== 1) return;
    const line = logged && describeSentPicture(logged, sent);
    if (line) addLog(`[return] picture sent: ${line}`);
    logged = sent;
  };
  const timer = setInterval(() => read().catch(() => {}), READ_EVERY_MS);
  signal.addEventListener('abort', () => clearInterval(timer));
};

const RECOVERS_WITHIN_MS = 4000;
const HUNG_UP_FOR_MS = 2000;

/**
 * A server that restarts hangs up in good order. The transport is then closed at once, but the connection itself says so
 * only after many seconds. It also hangs up on a guest who has just left: after the pause, they are out of the list.
 */
export const loseWhenHungUp = (peer: RTCPeerConnection, lost: (reason: string) => void, signal: AbortSignal) => {
  let timer: ReturnType<typeof setTimeout> | undefined;
  signal.addEventListener('abort', () => clearTimeout(timer));
  const transport = peer.getSenders()[0]?.transport;
  transport?.addEventListener('statechange', () => {
    if (transport.state === 'closed' && !signal.aborted)
      timer ??= setTimeout(lost, HUNG_UP_FOR_MS, 'connection-closed');
  });
};

/** Gives a network that drops a few seconds to recover. The browser itself would wait for half a minute. */
export const loseWith = (lost: (reason: string) => void, signal: AbortSignal) => {
  let timer: ReturnType<typeof setTimeout> | undefined;
  signal.addEventListener('abort', () => clearTimeout(timer));
  return (state: RTCPeerConnectionState) => {
    clearTimeout(timer);
    if (state === 'failed') lost('connection-failed');
    if (state === 'disconnected') timer = setTimeout(lost, RECOVERS_WITHIN_MS, 'connection-lost');
  };
};
