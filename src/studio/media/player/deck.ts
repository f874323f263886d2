import { glide } from '../../sound';
import type { Line } from './line';

/**
 * A media element can be tied to only one audio graph, and the browser frees it only with that graph. So the elements
 * of closed clips are kept here for the next ones.
 */
type Tied = { element: HTMLAudioElement; output: MediaElementAudioSourceNode };
let spare: Tied[] = [];

const spareOfLivingGraphs = (): Tied[] => {
  spare = spare.filter(({ output }) => output.context.state !== 'closed');
  return spare;
};

let silence: AudioContext | undefined;
/**
 * For films without sound. The browser pauses their elements while the window is minimized, unless they are tied to an
 * audio graph. This one has no output.
 */
export const silentGraph = (): AudioContext => {
  silence ??= new AudioContext({ sinkId: { type: 'none' } });
  return silence;
};
/** The graph to which spare elements are tied, if there are any. */
export const graphOfSpareDecks = (): AudioContext | undefined =>
  spareOfLivingGraphs().findLast(({ output }) => output.context !== silence)?.output.context as
    | AudioContext
    | undefined;

const takeSpare = (context: AudioContext): Tied | undefined => {
  const found = spareOfLivingGraphs().find(({ output }) => output.context === context);
  spare = spare.filter((one) => one !== found);
  return found;
};

/** A fade this long keeps a jump from being a click. */
const FADE_SECONDS = 0.004;
/** The fade is over after this time on the graph's clock, which is late on a busy computer. */
const FADED_AFTER_SECONDS = 0.02;
/** The clock of a suspended graph stands still. */
const FADES_WITHIN_MS = 200;
const LOOKS_EVERY_MS = 4;
const BEGINS_WITHIN_MS = 3000;

const waitUntil = async (isDone: () => boolean, withinMs: number) => {
  for (const end = performance.now() + withinMs; !isDone() && performance.now() < end; )
    await new Promise((later) => setTimeout(later, LOOKS_EVERY_MS));
};

const fadeOut = (fader: GainNode) => {
  const { context } = fader;
  const fadedAtSec = context.currentTime + FADED_AFTER_SECONDS;
  glide(fader, 0, FADE_SECONDS);
  return waitUntil(() => context.currentTime >= fadedAtSec, FADES_WITHIN_MS);
};

/**
 * A media element that plays a clip's sound and keeps its time, which the picture follows even if there is no sound. It
 * takes up to half a second to jump within a video file, but only 20 ms to start where it stands.
 */
export const openDeck = (address: string, onError: (code: number) => void, line?: Line) => {
  const tied = line && takeSpare(line.context);
  const element = Object.assign(tied?.element ?? new Audio(), { preload: 'auto', muted: true, src: address });
  let output = tied?.output;
  let fader: GainNode | undefined;
  /** The number of the latest order. A newer one cancels a halt that still fades. */
  let order = 0;
  let parksAtSec: number | undefined;
  let isClosed = false;
  element.onerror = () => isClosed || onError(element.error?.code ?? 0);

  const plugInto = ({ context, input }: Line) => {
    output ??= context.createMediaElementSource(element);
    fader = new GainNode(context, { gain: element.paused ? 0 : 1 });
    output.connect(fader).connect(input);
    element.muted = false;
  };
  if (line) plugInto(line);

  return {
    element,
    plugInto,
    /** Resolves once the sound plays. */
    start: async () => {
      order += 1;
      parksAtSec = undefined;
      const fromSec = element.currentTime;
      if (fader) glide(fader, 1, FADE_SECONDS);
      await element.play();
      await waitUntil(() => element.paused || isClosed || element.currentTime > fromSec, BEGINS_WITHIN_MS);
    },
    /** Resolves once the sound has faded out. */
    halt: async () => {
      order += 1;
      const mine = order;
      if (fader) await fadeOut(fader);
      if (mine !== order) return;
      element.pause();
      if (parksAtSec !== undefined) element.currentTime = parksAtSec;
      parksAtSec = undefined;
    },
    /** Moves to a position as soon as the element is silent, and waits there. */
    park: (atSec: number) => {
      if (element.paused) element.currentTime = atSec;
      else parksAtSec = atSec;
    },
    close: () => {
      isClosed = true;
      order += 1;
      fader?.disconnect();
      output?.disconnect();
      element.pause();
      // The browser releases the decoder only when the element has no address.
      element.removeAttribute('src');
      element.load();
      if (output) spare.push({ element, output });
    },
  };
};
export type Deck = ReturnType<typeof openDeck>;
