import { loadavg } from 'node:os';
import { setTimeout as sleep } from 'node:timers/promises';
import { runtimeOf, type StudioInPage } from '../harness/program';
import { startSignedIn } from '../harness/signedIn';
import { test } from '../harness/studio';
import { processorSeconds } from './figures';

const CHANNELS = 32;
const SECONDS = 10;
const SETTLED_AFTER_MS = 3000;

/** Runs in the page: a tone that swells and fades, so that no meter ever rests. */
const startTone = () => {
  // Without an output: the browser releases a silent one after 30 s, which would make the tone cheaper while it is
  // measured.
  const options = { sampleRate: 48_000, latencyHint: 'playback', sinkId: { type: 'none' } } as const;
  const context = new AudioContext(options);
  const tone = new OscillatorNode(context);
  const swell = new OscillatorNode(context, { frequency: 1.3 });
  const volume = new GainNode(context, { gain: 0 });
  const output = context.createMediaStreamDestination();
  swell.connect(new GainNode(context, { gain: 0.02 })).connect(volume.gain);
  tone.connect(volume).connect(output);
  tone.start();
  swell.start();
  return output;
};

/** Runs in the page. */
const addChannels = ({ store, actions }: StudioInPage, given: { tone: { stream: MediaStream }; count: number }) => {
  for (let index = 0; index < given.count; index += 1) {
    const channel = { gain: 75, muted: false, type: 'manual-external', label: `Input ${index + 1}` } as const;
    store.update((state) => ({ ...state, channels: { ...state.channels, [`guest:${index}`]: channel } }));
    actions.injectGuestTrack(String(index), given.tone.stream.clone());
  }
};

test(`mixer of ${CHANNELS} channels`, async ({ computer }) => {
  (await computer.startSound()).addOutput('booth');
  const { page } = await startSignedIn(computer);
  const runtime = await runtimeOf(page);

  const percentOfACore = async () => {
    await sleep(SETTLED_AFTER_MS);
    const browser = computer.processes().flatMap(({ id, command }) => (command.includes('chromium') ? id : []));
    const before = processorSeconds(browser);
    await sleep(SECONDS * 1000);
    return ((processorSeconds(browser) - before) / SECONDS) * 100;
  };

  await runtime.evaluate(({ actions }) => actions.stopMicrophone());
  await sleep(SETTLED_AFTER_MS);
  const idle = await percentOfACore();
  // The tone is made in the same browser. Its own cost is not the mixer's, but handing it to each channel is.
  const tone = await page.evaluateHandle(startTone);
  const withTone = await percentOfACore();
  await runtime.evaluate(addChannels, { tone, count: CHANNELS });
  const inPanel = await percentOfACore();
  await page.getByRole('button', { name: 'Full mixer' }).click();
  const inFullMixer = await percentOfACore();

  const figures = {
    'idle browser, % of a core': idle,
    'the test tone adds': withTone - idle,
    'channels and meters add': inPanel - withTone,
    'the same, with the full mixer open': inFullMixer - withTone,
    'load of the computer': loadavg()[0] ?? 0,
  };
  console.table(Object.fromEntries(Object.entries(figures).map(([name, value]) => [name, Number(value.toFixed(1))])));
});
