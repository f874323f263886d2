import type { PersonMask } from '../pixels/passes';
import {
  PERSON_INPUTS,
  type PersonAnswer,
  type PersonBuffers,
  type PersonInput,
  type PersonQuestion,
} from './messages';

/** After a pause this long, the person may be somewhere else. */
const PAUSE_MS = 500;
/** A mask follows the person, so one this old means that the model hangs. */
const OLDEST_MASK_MS = 5000;
/** A picture waits this long for its first mask. If the model hangs, it must not wait forever. */
const FIRST_WITHIN_MS = 500;
const RETRY_AFTER_MS = 500;

/** The time from one search to the next, in milliseconds. Slow computers search less often. */
export const segmentationInterval = (tookMs: number): number => Math.min(500, Math.max(66, tookMs * 3));

/** Averages the mask with the one before, so that its edge does not tremble. */
export const smoothPersonMask = (shares: Float32Array, before: Uint8Array | undefined): Uint8Array<ArrayBuffer> =>
  Uint8Array.from(shares, (share, at) => {
    const value = Math.min(255, Math.max(0, share * 255)) || 0;
    return Math.round(before?.length === shares.length ? (value + (before[at] ?? 0)) / 2 : value);
  });

/** Four samples for each pixel of the small picture are enough for the model. */
const readColours = ({ width, height, data }: ImageData, input: PersonInput, colours: Float32Array) => {
  const small = PERSON_INPUTS[input];
  const stepX = width / small.width;
  const stepY = height / small.height;
  let to = 0;
  for (let y = 0; y < small.height; y += 1)
    for (let x = 0; x < small.width; x += 1) {
      const left = Math.floor((x + 0.25) * stepX);
      const across = (Math.floor((x + 0.75) * stepX) - left) * 4;
      const above = (Math.floor((y + 0.25) * stepY) * width + left) * 4;
      const below = (Math.floor((y + 0.75) * stepY) * width + left) * 4;
      for (let channel = 0; channel < 3; channel += 1) {
        const first = above + channel;
        const second = below + channel;
        const sum =
          (data[first] ?? 0) + (data[first + across] ?? 0) + (data[second] ?? 0) + (data[second + across] ?? 0);
        colours[to++] = sum / 1020;
      }
    }
};

type Given = {
  /** Asks the page for a port to the model. */
  askForModel: () => void;
  /** A mask has been found that an earlier picture had to do without. */
  onFound: () => void;
};

/** Finds the person in a source's pictures, as often as the computer allows. */
export const createPersonFinder = ({ askForModel, onFound }: Given) => {
  let model: MessagePort | 'asked' | 'unavailable' | undefined;
  let mask: (PersonMask & { madeAtMs: number }) | undefined;
  let running: Promise<void> | undefined;
  let lastAskedAtMs = 0;
  let nextRunAtMs = 0;
  let isMissed = false;
  const known: Partial<Record<PersonInput, PersonBuffers>> = {};

  const keep = (input: PersonInput, shares: Float32Array | undefined, madeAtMs: number) => {
    const tookMs = performance.now() - madeAtMs;
    nextRunAtMs = madeAtMs + (shares ? segmentationInterval(tookMs) : tookMs + RETRY_AFTER_MS);
    if (!shares) return;
    mask = { ...PERSON_INPUTS[input], data: smoothPersonMask(shares, mask?.data), madeAtMs };
    if (isMissed) onFound();
    isMissed = false;
  };

  const look = (port: MessagePort, picture: ImageData): Promise<void> => {
    const startedAtMs = performance.now();
    const input = picture.width > picture.height ? 'landscape' : 'portrait';
    const { width, height } = PERSON_INPUTS[input];
    const buffers = known[input] ?? {
      colours: new Float32Array(width * height * 3),
      shares: new Float32Array(width * height),
    };
    // The buffers leave with the question, and never come back from a model that ends or hangs.
    delete known[input];
    readColours(picture, input, buffers.colours);
    return new Promise((settled) => {
      port.onmessage = ({ data: { colours, shares, isFailed } }: MessageEvent<PersonAnswer>) => {
        known[input] = { colours, shares };
        running = undefined;
        keep(input, isFailed ? undefined : shares, startedAtMs);
        settled();
      };
      const question: PersonQuestion = { input, ...buffers };
      port.postMessage(question, [buffers.colours.buffer, buffers.shares.buffer]);
    });
  };

  const find = async (picture: ImageData): Promise<PersonMask | undefined> => {
    if (model === 'unavailable') return undefined;
    const nowMs = performance.now();
    const isAfterPause = nowMs - lastAskedAtMs > PAUSE_MS;
    lastAskedAtMs = nowMs;
    if (isAfterPause || (mask && nowMs - mask.madeAtMs > OLDEST_MASK_MS)) mask = undefined;
    if (!model) askForModel();
    model ??= 'asked';
    if (model !== 'asked') {
      if (!running && (!mask || nowMs >= nextRunAtMs)) running = look(model, picture);
      if (!mask) await Promise.race([running, new Promise((goOn) => setTimeout(goOn, FIRST_WITHIN_MS))]);
      lastAskedAtMs = performance.now();
    }
    isMissed = !mask;
    return mask;
  };

  return {
    find,
    /** The page calls this again after each restart of the model, and without a port if the model cannot run here. */
    connect: (port: MessagePort | undefined) => {
      model = port ?? 'unavailable';
      running = undefined;
      onFound();
    },
  };
};
export type PersonFinder = Pick<ReturnType<typeof createPersonFinder>, 'find'>;
