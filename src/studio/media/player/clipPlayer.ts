import { clockZero } from '../../../clockZero';
import type { SoundInput } from '../../sound';
import { openClipPicture, type PictureEvents } from './clipPicture';
import { type Deck, graphOfSpareDecks, openDeck, silentGraph } from './deck';
import { openLine } from './line';

const READS_EVERY_MS = 250;
/** The worker's clock depends most on the first readings, so they come quickly. */
const FIRST_READS_EVERY_MS = 20;
const FIRST_READS = 10;
/** The end is reported this much early, because the next start takes as long. */
const ENDS_EARLY_SEC = 0.03;
/** A clip this close to a position is already there, e.g. when it holds its last frame. */
const IS_THERE_WITHIN_SEC = 0.05;

/**
 * A position from which the clip is ready to play at once. `isApart`: with a picture track of its own, for a scene that
 * goes on air.
 */
export type Cue = { atSec: number; isApart: boolean };

type Given = PictureEvents & {
  id: string;
  address: string;
  hasPicture: boolean;
  hasSound: boolean;
  isReplacing: boolean;
  audience: NonNullable<SoundInput['audience']>;
  onEnded: () => void;
  onError: (code: number) => void;
  onNotStarted: (message: string) => void;
};

/**
 * Plays one clip: its sound in a media element, whose time the picture follows. A second element waits at the position
 * to which the clip will jump, in a loop or on Vero: a jump takes too long on air.
 */
export const createClipPlayer = (given: Given) => {
  const { address, hasPicture, hasSound, onEnded, onError, onNotStarted } = given;
  const picture = hasPicture ? openClipPicture(given) : undefined;
  const joinGraph = (context: AudioContext) => openLine(context, hasPicture, () => leaveLine());
  const graph = hasSound ? graphOfSpareDecks() : silentGraph();
  let line = graph && joinGraph(graph);
  /** The clip's worker calls `clockZero` at the same moment, so both get the same time. */
  const zeroMs = clockZero();
  let rate = 1;
  let endSec = Number.POSITIVE_INFINITY;
  let isSeen = false;
  let isRunning = false;
  let isStarting = false;
  /** The exact position at which the clip stands while it does not play. */
  let pausedAtSec = 0;
  /** The position whose picture has yet to be shown. In a loop, the picture jumps only when the sound does. */
  let unshownSec: number | undefined;
  let wanted: Cue | undefined;
  let ready: Cue | undefined;
  let reading: ReturnType<typeof setTimeout> | undefined;
  /** The number of the latest order. A start takes a moment, and a newer order cancels it. */
  let order = 0;

  const openElement = (atSec: number): Deck => {
    const deck = openDeck(address, onError, line);
    deck.element.playbackRate = rate;
    deck.element.onended = () => deck === playing && isRunning && onEnded();
    if (atSec > 0) deck.park(atSec);
    return deck;
  };
  let playing = openElement(0);
  let waiting: Deck | undefined;

  const positionSec = (): number => (isRunning ? playing.element.currentTime : pausedAtSec);

  const tellClock = () =>
    picture?.tell({
      kind: 'clock',
      reading: {
        positionSec: positionSec(),
        atMs: zeroMs + performance.now(),
        rate,
        endSec,
        isRunning,
      },
    });
  const follow = (count = 0) => {
    const leftMs = ((endSec - ENDS_EARLY_SEC - positionSec()) * 1000) / rate;
    if (leftMs <= 0) return onEnded();
    tellClock();
    const nextMs = count < FIRST_READS ? FIRST_READS_EVERY_MS : READS_EVERY_MS;
    reading = setTimeout(() => follow(count + 1), Math.min(nextMs, leftMs));
  };

  const showPicture = (atSec: number) => {
    unshownSec = undefined;
    if (isSeen) picture?.show(atSec);
  };

  const prepare = () => {
    if (isStarting || (wanted?.atSec === ready?.atSec && wanted?.isApart === ready?.isApart)) return;
    ready = wanted;
    if (!ready) {
      waiting?.close();
      waiting = undefined;
      return picture?.uncue();
    }
    waiting ??= openElement(ready.atSec);
    waiting.park(ready.atSec);
    if (isSeen) picture?.cue(ready.atSec, ready.isApart);
  };

  const rest = (atSec: number) => {
    order += 1;
    clearTimeout(reading);
    isRunning = false;
    pausedAtSec = atSec;
    tellClock();
  };

  const start = async (atSec = positionSec(), due?: Promise<void>) => {
    const isThere = !isRunning && atSec === pausedAtSec;
    const taken = !isThere && ready?.atSec === atSec ? ready : undefined;
    rest(atSec);
    const mine = order;
    isStarting = true;
    if (taken && waiting) {
      [playing, waiting] = [waiting, playing];
      ready = undefined;
    } else if (!isThere) playing.element.currentTime = atSec;
    // Viewers must not hear the place at which it played on Preview.
    if (due) line?.holdBack();
    const cleared = due && Promise.all([due, playing.halt(), waiting?.halt()]);
    if (taken && !taken.isApart && !due) unshownSec = atSec;
    else if (!isThere) showPicture(atSec);

    await cleared;
    if (mine !== order) return;
    line?.letThrough();
    const failure = await playing.start().then(
      () => undefined,
      (error: unknown) => (error instanceof Error ? error.message : String(error)),
    );
    if (mine !== order) return;
    isStarting = false;
    // This also stops an element that an earlier start has left playing, if this start overtook it.
    waiting?.halt();
    if (failure !== undefined) return onNotStarted(failure);
    if (unshownSec !== undefined) showPicture(unshownSec);
    isRunning = true;
    follow();
    prepare();
  };

  const pause = (atSec = positionSec()) => {
    const ahead = atSec - positionSec();
    const isThere = ahead >= 0 && ahead < IS_THERE_WITHIN_SEC;
    rest(atSec);
    isStarting = false;
    for (const deck of [playing, waiting]) deck?.halt();
    if (!isThere) playing.park(atSec);
    if (!isThere || unshownSec !== undefined) showPicture(atSec);
    prepare();
  };

  /** Replaces the elements when their audio graph has ended: they cannot play any more. */
  const leaveLine = () => {
    line?.end();
    line = undefined;
    const atSec = positionSec();
    const goesOn = isRunning || isStarting;
    rest(atSec);
    isStarting = false;
    for (const deck of [playing, waiting]) deck?.close();
    waiting = undefined;
    playing = openElement(atSec);
    if (ready) waiting = openElement(ready.atSec);
    if (goesOn) void start();
  };

  const plugInto: SoundInput['plugInto'] = ({ context }) => {
    if (line && line.context !== context) leaveLine();
    if (!line) {
      line = joinGraph(context);
      for (const deck of [playing, waiting]) deck?.plugInto(line);
    }
    const { input, delayed } = line;
    const node = new GainNode(context);
    delayed.connect(node);
    const ahead = new GainNode(context);
    input.connect(ahead);
    const unplug = () => {
      delayed.disconnect(node);
      input.disconnect(ahead);
    };
    return { node, ahead, unplug };
  };

  return {
    input: hasSound
      ? ({
          id: `clip:${given.id}`,
          plugInto,
          audience: given.audience,
          // A paused clip is silent, which is no fault.
          isProducing: () => true,
          stop: () => {},
        } satisfies SoundInput)
      : undefined,
    positionSec,
    /** Plays from where the clip stands, or from another position. It shows its first frame until `due` settles. */
    start: (atSec?: number, due?: Promise<void>) => void start(atSec, due),
    pause,
    setPace: (next: { rate: number; endSec: number }) => {
      if (next.rate === rate && next.endSec === endSec) return;
      ({ rate, endSec } = next);
      for (const deck of [playing, waiting]) if (deck) deck.element.playbackRate = rate;
      tellClock();
    },
    setCue: (cue: Cue | undefined) => {
      wanted = cue;
      prepare();
    },
    /** Decodes nothing while the clip is not visible. */
    setSeen: (next: boolean) => {
      if (next === isSeen || !picture) return;
      isSeen = next;
      if (!isSeen) {
        picture.uncue();
        return picture.tell({ kind: 'rest' });
      }
      picture.show(positionSec());
      if (ready) picture.cue(ready.atSec, ready.isApart);
    },
    close: () => {
      order += 1;
      clearTimeout(reading);
      for (const deck of [playing, waiting]) deck?.close();
      line?.end();
      picture?.close();
    },
  };
};
export type ClipPlayer = ReturnType<typeof createClipPlayer>;
