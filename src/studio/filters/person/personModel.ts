/*
 * Answers questions from message ports with what a segmentation model finds in a picture. `serve`
 * accepts the ports and prepares the runner, and `answer` appends each question to one promise
 * chain that all ports share. `findShares` then does the work on buffers that belong to the
 * question, and these return to the sender even after a failure.
 */
import { type CompiledModel, loadAndCompile, loadLiteRt, Tensor } from '@litertjs/core';
import runner from '@litertjs/core/wasm/litert_wasm_internal.js?url';
import program from '@litertjs/core/wasm/litert_wasm_internal.wasm?url';
import portrait from '@mediapipe/selfie_segmentation/selfie_segmentation.tflite?url';
import landscape from '@mediapipe/selfie_segmentation/selfie_segmentation_landscape.tflite?url';
import { showLife } from '../../../workerLife';
import {
  type FromPersonWorker,
  PERSON_INPUTS,
  type PersonAnswer,
  type PersonInput,
  type PersonQuestion,
  type ToPersonWorker,
} from './messages';

const ADDRESSES = { landscape, portrait };

const models: Partial<Record<PersonInput, Promise<CompiledModel>>> = {};
const modelFor = (input: PersonInput): Promise<CompiledModel> => {
  // Keeps the promise instead of the model, so that overlapping calls share a single load.
  models[input] ??= loadAndCompile(ADDRESSES[input], { accelerator: 'wasm' });
  return models[input];
};

const findShares = async ({ input, colours, shares }: PersonQuestion): Promise<void> => {
  const model = await modelFor(input);
  const { width, height } = PERSON_INPUTS[input];
  const picture = new Tensor(colours, [1, height, width, 3]);
  const results = await model.run([picture]);
  try {
    shares.set(results[0]?.toTypedArray() as Float32Array);
  } finally {
    // Tensors hold memory that the garbage collector does not free, so they go even if the copy
    // above throws.
    for (const tensor of [picture, ...results]) tensor.delete();
  }
};

/** The model runs one picture at a time. */
let last: Promise<unknown> = Promise.resolve();

const answer = (port: MessagePort, question: PersonQuestion) => {
  // A failure in `findShares` turns into `true` here, so the next question in the chain still
  // runs.
  last = last
    .then(() => findShares(question))
    .then(
      () => false,
      () => true,
    )
    .then((isFailed) => {
      const { colours, shares } = question;
      // The buffers are transferred, not copied: after this they are detached in the worker.
      port.postMessage({ colours, shares, isFailed } satisfies PersonAnswer, [colours.buffer, shares.buffer]);
    });
};

const tell = (news: FromPersonWorker) => postMessage(news);

export const serve = async (): Promise<void> => {
  self.onmessage = ({ data: { port } }: MessageEvent<ToPersonWorker>) => {
    port.onmessage = ({ data }: MessageEvent<PersonQuestion>) => answer(port, data);
  };
  showLife();
  try {
    // The runner would look for its program next to the worker.
    Object.assign(self, { Module: { locateFile: () => program } });
    await loadLiteRt(runner);
    // The other model loads only when the first question asks for it.
    await modelFor('landscape');
    tell('ready');
  } catch (error) {
    tell('unavailable');
    throw error;
  }
};
