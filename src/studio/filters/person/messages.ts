/** The pictures that the model reads: red, green and blue of each pixel, in 0..1. */
export const PERSON_INPUTS = {
  landscape: { width: 256, height: 144 },
  portrait: { width: 256, height: 256 },
};
export type PersonInput = keyof typeof PERSON_INPUTS;

/** One question is under way at a time. Its buffer comes back with the answer. */
export type PersonQuestion = { input: PersonInput; colours: Float32Array<ArrayBuffer> };
/** The share of the person in each pixel. Nothing when the model has failed. */
export type PersonAnswer = { colours: Float32Array<ArrayBuffer>; shares?: Float32Array<ArrayBuffer> };

export type ToPersonWorker = { port: MessagePort };
export type FromPersonWorker = 'ready' | 'unavailable';
