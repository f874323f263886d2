import { type Readable, watch } from '../../../store';
import { type Composition, isLayerSeen } from '../../composition';
import type { OnAir } from '../../program';
import { isSharedScreen, type RelayRecord } from '../../remote';
import { type Notices, patch, type Store, type StudioState } from '../../runtime';
import { MASTER_CHANNEL, MICROPHONE_CHANNEL } from '../channels';
import type { MasterMix } from '../graph/masterMix';
import type { SoundInputs } from '../graph/soundInputs';
import type { GuestGroupStore } from '../guests/guestGroupStore';
import { relayOfChannel } from '../guests/guestRelays';
import type { Hearing } from '../guests/whoHears';
import { isEverybodySilent, isTold, type Moment, standingMatters, type Watched, whoIsMissed } from './missed';
import { missedLines } from './missedWords';
import { type Listeners, listenersOf, showOf } from './whyUnheard';

/** The kind of the notices about these matters. */
export const MISSED = 'missed';
const EVERY_MS = 1000;
/**
 * The microphone of a closed laptop delivers zeros, while any other has some noise. After the first sound, zeros may be a
 * pause: a noise gate makes them, too.
 */
const DEAD_AFTER_MS = 10_000;

type Given = {
  store: Store<StudioState>;
  onAir: Readable<Pick<OnAir, 'composition'>>;
  /** With the guests whose lines have just failed. */
  hearing: Readable<Hearing>;
  groups: Pick<GuestGroupStore, 'getState'>;
  mix: Pick<MasterMix, 'engine' | 'levels' | 'heard'>;
  inputs: Pick<SoundInputs, 'get'>;
  notices: Pick<Notices, 'keepClosed'>;
  addLog: (line: string) => void;
};

/** Whether people are in the picture, and whether a screen is. One camera after another brings nobody new. */
const whoIsSeen = ({ cameraSources, remoteSources, screenShares }: Composition): boolean[] =>
  [[...cameraSources, ...remoteSources], screenShares].map((layers) => layers.some(isLayerSeen));

/** The line of an attendee is kept for a while after they have closed their microphone, and nobody waits to hear them. */
const isVoiceExpected = (relay: RelayRecord): boolean =>
  !isSharedScreen(relay) && (!relay.hasMicSlot || relay.webinarMicOpen === true);

/** Listens to the channels once a second, and keeps `state.missed`. */
export const followMissed = ({ store, onAir, hearing, groups, mix, inputs, notices, addLog }: Given) => {
  let timer: ReturnType<typeof setInterval> | undefined;
  let renderedSeconds = -1;
  let stopped: readonly string[] = [];
  /** The DAWs that have played since somebody listens. One that was never open is not missed. */
  const playedDaws = new Set<string>();
  const attended = new Set<string>();

  const momentWith = (peaks: Moment['peaks']): Moment => ({
    state: store.getState(),
    hearing: hearing.getState(),
    groups: groups.getState(),
    shown: onAir.getState().composition,
    heard: mix.heard.getState(),
    peaks,
    stopped,
    attended,
    now: performance.now(),
  });

  const findStopped = (): readonly string[] => {
    const { relays, absentGuests, networkHealth } = store.getState();
    const away = absentGuests.filter(isVoiceExpected);
    /** While nothing arrives, their connection is replaced every few seconds, and each new one seems to work. */
    const unheard = relays.filter((relay) => isVoiceExpected(relay) && relay.isHeard === false);
    /** Without a network, no show reaches anybody, whatever the guests do. A recording goes on, and misses them. */
    const isCutOff = !networkHealth.online && showOf(store.getState()) !== 'recording';
    const before = renderedSeconds;
    renderedSeconds = mix.engine()?.context.currentTime ?? -1;
    const silent = Object.entries(hearing.getState().channels).flatMap(([name, { type, error }]) => {
      if (isCutOff && type === 'guest') return [];
      const input = inputs.get(name);
      if (relayOfChannel(away, name) || (input && relayOfChannel(unheard, name))) return name;
      if (input && type === 'daw-audio') playedDaws.add(name);
      const isDead = input && name === MICROPHONE_CHANNEL && mix.levels.silentMs(input) >= DEAD_AFTER_MS;
      const isSilent = isDead || !input?.isProducing();
      // A source that is only on Preview has no audience.
      if (input) return isSilent && mix.heard.getState()[name]?.isInPreview === false ? name : [];
      return error !== undefined && (type !== 'daw-audio' || playedDaws.has(name)) ? name : [];
    });
    return renderedSeconds === before ? [MASTER_CHANNEL, ...silent] : silent;
  };

  const tell = (missed: readonly Watched[]) => {
    const before = store.getState().missed;
    if (before.length + missed.length === 0) return;
    patch(store, { missed });
    for (const line of missedLines(before.filter(isTold), missed.filter(isTold), hearing.getState(), store.getState()))
      addLog(line);
  };
  const look = (peaks: Moment['peaks']) => {
    const moment = momentWith(peaks);
    const missed = whoIsMissed(moment, moment.state.missed);
    tell(missed);
    // A closed notice comes back when its key has changed, or when its source stops again.
    const standing = standingMatters(moment.hearing, groups.getState(), stopped);
    notices.keepClosed(MISSED, [...standing, ...missed.map(({ matter }) => matter)]);
  };
  const takePeaks = () =>
    Object.fromEntries(Object.keys(store.getState().channels).map((name) => [name, mix.levels.takePeakActivity(name)]));
  const measure = () => {
    stopped = findStopped();
    look(takePeaks());
  };

  const start = (listeners: Listeners) => {
    clearInterval(timer);
    tell([]);
    playedDaws.clear();
    if (listeners === 'none') return;
    // Discard what was said before anybody listened.
    takePeaks();
    stopped = findStopped();
    timer = setInterval(measure, EVERY_MS);
  };

  const stops = [
    watch(store, listenersOf, start),
    // A notice that has been answered goes at once.
    hearing.subscribe(() => look({})),
    watch(
      onAir,
      ({ composition }) => whoIsSeen(composition),
      (now, before) => {
        const hasCome = now.some((isSeen, index) => isSeen && !before[index]);
        if (hasCome && isEverybodySilent(momentWith({}))) notices.keepClosed(MISSED, []);
      },
    ),
  ];
  return {
    /** Keeps a notice while the operator reads it. Returns the function that lets it go. */
    attend: (matter: string) => {
      attended.add(matter);
      return () => void attended.delete(matter);
    },
    dispose: () => {
      for (const stop of stops) stop();
      clearInterval(timer);
    },
  };
};
