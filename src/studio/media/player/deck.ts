import { glide } from '../../sound';

/** Where the sound of a clip's elements goes. An element can be tied to one graph only, and for good. */
export type Line = { context: AudioContext; input: AudioNode };

/** A fade this long keeps a jump from being a click. */
const FADE_SECONDS = 0.004;
const FADED_AFTER_MS = 15;
const LOOKS_EVERY_MS = 4;
const BEGINS_WITHIN_MS = 3000;

/**
 * A media element that plays a clip's sound, and so keeps its time, also for a picture without sound. It takes up to half
 * a second to jump within a video file, but 20 ms to start where it stands.
 */
export const openDeck = (address: string, onError: (code: number) => void) => {
  const element = Object.assign(new Audio(), { preload: 'auto', muted: true, src: address });
  let fader: GainNode | undefined;
  let halting: ReturnType<typeof setTimeout> | undefined;
  let parksAtSec: number | undefined;
  let isClosed = false;
  element.onerror = () => isClosed || onError(element.error?.code ?? 0);

  const hasMoved = async (fromSec: number) => {
    for (const end = performance.now() + BEGINS_WITHIN_MS; performance.now() < end; ) {
      if (element.paused || isClosed || element.currentTime > fromSec) return;
      await new Promise((later) => setTimeout(later, LOOKS_EVERY_MS));
    }
  };

  return {
    element,
    plugInto: ({ context, input }: Line) => {
      fader = new GainNode(context, { gain: element.paused ? 0 : 1 });
      context.createMediaElementSource(element).connect(fader).connect(input);
      element.muted = false;
    },
    /** Settles when it is heard. */
    start: async () => {
      clearTimeout(halting);
      parksAtSec = undefined;
      const fromSec = element.currentTime;
      if (fader) glide(fader, 1, FADE_SECONDS);
      await element.play();
      await hasMoved(fromSec);
    },
    halt: () => {
      if (fader) glide(fader, 0, FADE_SECONDS);
      clearTimeout(halting);
      halting = setTimeout(
        () => {
          element.pause();
          if (parksAtSec !== undefined) element.currentTime = parksAtSec;
          parksAtSec = undefined;
        },
        fader ? FADED_AFTER_MS : 0,
      );
    },
    /** Waits there, as soon as it is silent. */
    park: (atSec: number) => {
      if (element.paused) element.currentTime = atSec;
      else parksAtSec = atSec;
    },
    close: () => {
      isClosed = true;
      clearTimeout(halting);
      fader?.disconnect();
      element.pause();
      // Only an element without an address gives its decoder back.
      element.removeAttribute('src');
      element.load();
    },
  };
};
export type Deck = ReturnType<typeof openDeck>;
