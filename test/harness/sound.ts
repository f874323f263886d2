import { spawn, spawnSync } from 'node:child_process';
import { readFileSync } from 'node:fs';
import type { Locator, Page } from 'playwright-core';
import { cleanEnvironment } from './cleanEnvironment';
import { runtimeOf } from './program';
import { isPipeWire } from './soundDaemons';
import { RECORDED_RATE, type SoundServer } from './soundServer';
import { type Computer, eventually } from './studio';

/** The line of the mixer that says who is not heard, or hears more than expected. */
export const soundAlert = (page: Page, text: string | RegExp): Locator => page.locator('.mixer-alert').getByText(text);

export const strip = (page: Page, name: string): Locator =>
  page.getByRole('region', { name: 'Audio mixer' }).getByRole('region', { name, exact: true });

export const openAudioSourceDialog = async (page: Page): Promise<Locator> => {
  await page.getByRole('button', { name: 'Add input' }).click();
  return page.getByRole('dialog', { name: 'Add audio source' });
};

export const addComputerSound = async (page: Page): Promise<void> => {
  await (await openAudioSourceDialog(page)).getByRole('button', { name: 'Computer sound' }).click();
  await strip(page, 'Computer sound').waitFor();
};

export const addAudioInput = async (page: Page, name: string): Promise<void> => {
  const dialog = await openAudioSourceDialog(page);
  await dialog.getByRole('option', { name }).click();
  await dialog.getByRole('button', { name: 'Add to Mixer' }).click();
  await strip(page, name).waitFor();
};

/** The processing for speech treats a steady tone as noise. */
export const switchToMusicMode = async (page: Page): Promise<void> =>
  (await runtimeOf(page)).evaluate(({ actions }) =>
    actions.saveAudioProcessingSettings({ musicMode: true, microphoneChannels: 'mono', masterLimiter: true }),
  );

/** Another program with a window, whose tone is at an eighth of full scale. */
export const openPlayer = ({ home, display }: Computer, { address }: SoundServer, title: string, hertz: number) => {
  const software = { SDL_RENDER_DRIVER: 'software', SDL_FRAMEBUFFER_ACCELERATION: '0', SDL_AUDIODRIVER: 'pulseaudio' };
  const env = { ...cleanEnvironment, HOME: home, DISPLAY: display.name, PULSE_SERVER: address, ...software };
  const size = ['-x', '320', '-y', '180', '-showmode', 'waves'];
  spawn('ffplay', ['-window_title', title, ...size, '-f', 'lavfi', `sine=${hertz}`], { env, stdio: 'ignore' });
};

/**
 * A guest who hums one tone at a quarter of full scale, or repeats the sound of a file. With `isConnected`, the sound
 * comes over a connection, like that of a real guest.
 */
export const addHummingGuest = async (
  page: Page,
  name: string,
  sound: number | string,
  { isConnected = false } = {},
): Promise<void> =>
  (await runtimeOf(page)).evaluate(
    async ({ actions, store }, [guest, said, comesFromAfar]) => {
      const inject = (stream: MediaStream) => {
        actions.injectGuestTrack(guest, stream, guest);
        // Nobody has invited this guest, so the channel would go with the next change of the list of guests.
        store.update((state) => {
          const id = `guest:${guest}`;
          const channel = state.channels[id];
          return channel ? { ...state, channels: { ...state.channels, [id]: { ...channel, removable: true } } } : state;
        });
      };
      const silent = { sampleRate: 48_000, latencyHint: 'playback', sinkId: { type: 'none' } } as const;
      const context = new AudioContext(silent);
      const isTone = typeof said === 'number';
      const decode = (file: string) =>
        context.decodeAudioData(Uint8Array.from(atob(file), (byte) => byte.charCodeAt(0)).buffer);
      const voice = isTone
        ? new OscillatorNode(context, { frequency: said })
        : new AudioBufferSourceNode(context, { buffer: await decode(said), loop: true });
      const line = context.createMediaStreamDestination();
      voice.connect(new GainNode(context, { gain: isTone ? 0.25 : 1 })).connect(line);
      voice.start();
      if (!comesFromAfar) return inject(line.stream);
      const there = new RTCPeerConnection();
      const here = new RTCPeerConnection();
      there.onicecandidate = ({ candidate }) => here.addIceCandidate(candidate ?? undefined);
      here.onicecandidate = ({ candidate }) => there.addIceCandidate(candidate ?? undefined);
      here.ontrack = ({ track }) => inject(new MediaStream([track]));
      for (const track of line.stream.getTracks()) there.addTrack(track, line.stream);
      await there.setLocalDescription();
      await here.setRemoteDescription(there.localDescription as RTCSessionDescription);
      await here.setLocalDescription();
      await there.setRemoteDescription(here.localDescription as RTCSessionDescription);
    },
    [name, typeof sound === 'number' ? sound : readFileSync(sound, 'base64'), isConnected] as const,
  );

/** Records the left side of the broadcast's mix from now on, or of the mix that a guest hears. */
export const recordMix = async (page: Page, seconds: number, guestId?: string): Promise<Float32Array> => {
  const samples = await (await runtimeOf(page)).evaluate(
    async ({ sound }, [length, guest]) => {
      const tap = guest ? sound.tapGuestBus(guest) : sound.tapMaster('test');
      if (!tap) return new Float32Array();
      const reader = new MediaStreamTrackProcessor<AudioData>({
        track: tap.track,
        maxBufferSize: 500,
      }).readable.getReader();
      const heard = new Float32Array(length + 4800);
      for (let at = 0; at < length; ) {
        const { value } = await reader.read();
        if (!value) break;
        value.copyTo(heard.subarray(at), { planeIndex: 0 });
        at += value.numberOfFrames;
        value.close();
      }
      tap.dispose();
      return heard.slice(0, length);
    },
    [Math.round(seconds * RECORDED_RATE), guestId] as const,
  );
  return samples;
};

const statOf = (samples: Float32Array, name: string, ...effects: string[]): number => {
  const raw = ['-t', 'f32', '-r', String(RECORDED_RATE), '-c', '1', '-'];
  const { stderr } = spawnSync('sox', [...raw, '-n', ...effects, 'stat'], { input: samples, encoding: 'utf8' });
  return Number(new RegExp(`${name}:\\s+(\\S+)`).exec(stderr)?.[1]);
};

/** A filter rings at the start and at the end of a recording. */
const inner = (samples: Float32Array) => ['trim', '0.1', String(samples.length / RECORDED_RATE - 0.2)];

/** 50 ms: other tones must be at least 80 Hz away. */
const BLOCK = RECORDED_RATE / 20;
/** Blackman and Harris: a tone outside the block's band adds less than -90 dB. */
const WINDOW = Float64Array.from({ length: BLOCK }, (_, at) => {
  const turn = (2 * Math.PI * at) / BLOCK;
  return 0.35875 - 0.48829 * Math.cos(turn) + 0.14128 * Math.cos(2 * turn) - 0.01168 * Math.cos(3 * turn);
});

/** The level of one tone, in decibels below a tone of full scale; -100 if it is missing. */
export const toneDb = (samples: Float32Array, hertz: number): number => {
  let energy = 0;
  let blocks = 0;
  for (let start = 0; start + BLOCK <= samples.length; start += BLOCK / 2) {
    let real = 0;
    let imaginary = 0;
    for (let at = 0; at < BLOCK; at += 1) {
      const value = (samples[start + at] ?? 0) * (WINDOW[at] ?? 0);
      const turn = (2 * Math.PI * hertz * at) / RECORDED_RATE;
      real += value * Math.cos(turn);
      imaginary += value * Math.sin(turn);
    }
    energy += (real * real + imaginary * imaginary) * (2 / (0.35875 * BLOCK)) ** 2;
    blocks += 1;
  }
  return Math.max(-100, 10 * Math.log10(energy / blocks));
};

/** The level of a tone that may be up to a tenth too high or too low. */
const detunedToneDb = (samples: Float32Array, hertz: number): number => {
  const step = RECORDED_RATE / BLOCK;
  const reach = Math.ceil(hertz / 10 / step) + 2;
  const around = Array.from({ length: 2 * reach + 1 }, (_, at) => toneDb(samples, hertz + (at - reach) * step));
  // The window spreads one tone over several steps, whose energies add up to twice that of the tone.
  return 10 * Math.log10(around.reduce((energy, db) => energy + 10 ** (db / 10), 0) / 2);
};

/** The highest level of everything beside these tones, in decibels. A drop-out or a click shows up here. */
export const strayDb = (samples: Float32Array, highestHertz: number): number =>
  20 *
  Math.log10(statOf(samples, 'Maximum amplitude', 'sinc', '-t', '400', String(highestHertz + 600), ...inner(samples)));

/** The largest step from one sample to the next. A click is larger than any step of the signal itself. */
export const largestStep = (samples: Float32Array): number => statOf(samples, 'Maximum delta');

/** The level of a missing tone, in decibels. */
export const SILENT = -100;

/** A busy computer may lose a moment of a recording, so it is repeated until it holds these tones. */
export const expectTones = (
  record: () => Promise<Float32Array>,
  decibelsByHertz: Record<number, number>,
  levelOf = toneDb,
) => {
  const wanted = Object.entries(decibelsByHertz);
  const measure = (samples: Float32Array) => wanted.map(([hertz]) => levelOf(samples, Number(hertz)));
  return eventually(
    () => record().then(measure),
    (found) =>
      wanted.every(([, db], at) => (db === SILENT ? Number(found[at]) < -70 : Math.abs(Number(found[at]) - db) < 0.3)),
    20_000,
  );
};
export const expectMaster = (page: Page, tones: Record<number, number>) =>
  expectTones(() => recordMix(page, 0.5), tones);
/** Beside PipeWire, the browser plays out of tune on a virtual output. */
export const expectOutput = ({ record }: SoundServer, output: string, tones: Record<number, number>) =>
  expectTones(() => record(output, 0.5), tones, isPipeWire ? detunedToneDb : toneDb);

/** A key or a button of the mixer. */
export const press = (page: Page, name: string) =>
  page.getByRole('region', { name: 'Audio mixer' }).getByRole('button', { name, exact: true }).click();

export const removeInput = async (page: Page, name: string) => {
  await strip(page, name).hover();
  await press(page, `Remove ${name}`);
  await page.getByRole('alertdialog').getByRole('button', { name: 'Delete', exact: true }).click();
};

export const listenOn = async (page: Page, output: string) => {
  await page.getByRole('button', { name: 'Monitoring output' }).click();
  await page.getByRole('menuitemcheckbox', { name: output, exact: true }).click();
};
