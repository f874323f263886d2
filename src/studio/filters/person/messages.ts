/** The sizes of the pictures that the model reads. It gets red, green and blue of each pixel, from 0 to 1. */
export const PERSON_INPUTS = {
  landscape: { width: 256, height: 144 },
  portrait: { width: 256, height: 256 },
};
export type PersonInput = keyof typeof PERSON_INPUTS;

/** The buffers go to the model and come back with its answer, so that they can be used again for the next picture. */
export type PersonBuffers = {
  colours: Float32Array<ArrayBuffer>;
  /** How much of each pixel belongs to the person. */
  shares: Float32Array<ArrayBuffer>;
};
/** One question is under way at a time. */
export type PersonQuestion = PersonBuffers & { input: PersonInput };
export type PersonAnswer = PersonBuffers & { isFailed: boolean };

export type ToPersonWorker = { port: MessagePort };
export type FromPersonWorker = 'ready' | 'unavailable';
