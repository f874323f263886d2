/*
 * Runs guests against a test service with its media server, and judges them by what a host or
 * another guest receives. `join` invites a guest and returns the calls that concern them;
 * `receive` records their preview. `colorOf` and `loudness` let FFmpeg reduce a recording to a few
 * numbers, since encoded media do not come back bit by bit. The tests share one service, host and
 * production, so each finds its guests by their ids.
 */
import { spawn } from 'node:child_process';
import { buffer } from 'node:stream/consumers';
import { afterAll, beforeAll, expect, onTestFinished, test, vi } from 'vitest';
import { asFields, asList, asText, type Fields } from '../http/fields';
import { createMediaServer } from '../media';
import type { Kind } from '../media/peers';
import { startTestService, type TestService } from '../testing/service.fixture';
import { type Address, publishTo, receiveFrom } from './connections';
import { createRecording } from './recording';
import { drawClip, startCamera, startMicrophone } from './sources';

let service: TestService;
let host: string;
let production: string;
beforeAll(async () => {
  service = await startTestService(undefined, createMediaServer);
  host = String((await service.steer('accounts')).body.accessToken);
  const opened = await service.user('POST', 'productions', {}, host);
  production = `productions/${asFields(opened.body.production).id}`;
});
afterAll(() => service.end());

const join = async (name: string, given = {}) => {
  // The last test needs the chat: its guest writes a message to the backstage.
  const invited = await service.user('POST', `${production}/invites`, { allowBackstageChat: true }, host);
  const joined = await service.steer('guests', { link: asFields(invited.body.invite).universalLink, name, ...given });
  const id = asText(joined.body.id);
  const own = `${service.addresses.control}/guests/${id}`;
  // Runs after a failed test too, so that its guest does not stay in the production for the next
  // one.
  onTestFinished(async () => void (await service.call(own, 'DELETE')));
  const seenByHost = async (): Promise<Fields> => {
    const { body } = await service.user('GET', `${production}/contributions`, undefined, host);
    // An empty object while the list lacks the guest: a matcher then shows what is missing,
    // instead of an error here.
    return asList(body.contributions).find((one) => one.id === id) ?? {};
  };
  return {
    seenByHost,
    /** Where the host receives this guest, or sends something back. */
    address: async (url: (preview: Fields) => unknown): Promise<Address> => {
      // Asked again for each connection, so that the address and token are the current ones.
      const preview = asFields((await seenByHost()).preview);
      return { url: asText(url(preview)), token: asText(asFields(preview.authorization).token) };
    },
    decide: (what: string, body: object) =>
      service.user('PATCH', `${production}/contributions/${id}/${what}`, body, host),
    remove: () => service.user('POST', `${production}/contributions/${id}/revoke`, undefined, host),
    steer: (body: object) => service.call(own, 'POST', body),
    state: async () => (await service.call(own, 'GET')).body,
    recording: async () => Buffer.from(await (await fetch(`${own}/recording`)).arrayBuffer()),
  };
};
type Joined = Awaited<ReturnType<typeof join>>;

/** A process of its own, without blocking: the service runs in this one. */
const ffmpeg = async (file: Buffer, ...given: string[]): Promise<Buffer> => {
  const child = spawn('ffmpeg', ['-loglevel', 'error', '-i', '-', ...given, '-'], {
    stdio: ['pipe', 'pipe', 'inherit'],
  });
  // FFmpeg may stop reading early.
  child.stdin.on('error', () => {});
  // FFmpeg reads its input to the end, so the file is written and the pipe closed in one step.
  child.stdin.end(file);
  return buffer(child.stdout);
};
/** The loudest moment near this frequency, in decibels. */
const loudness = async (file: Buffer, frequency: number): Promise<number> => {
  // The high-pass weakens what lies below the frequency, and the band-pass then leaves a band 10
  // Hz wide. For 500 Hz, the first has its corner at 475 Hz.
  const filter = `highpass=f=${frequency * 0.95}:p=2,bandpass=f=${frequency}:width_type=h:w=10`;
  const samples = await ffmpeg(file, '-af', filter, '-ac', '1', '-f', 's16le');
  // Starts at 1 because the logarithm of 0 is minus infinity. Silence gives about -90 dB, a peak
  // of 16384 about -6 dB.
  let loudest = 1;
  for (let at = 0; at < samples.length; at += 2) loudest = Math.max(loudest, Math.abs(samples.readInt16LE(at)));
  return 20 * Math.log10(loudest / 0x8000);
};
/**
 * Shrinks the top left 20 by 20 pixels of the first frame to a single one, whose three bytes are
 * red, green and blue.
 */
const colorOf = async (file: Buffer): Promise<number[]> => [
  ...(await ffmpeg(file, '-frames:v', '1', '-vf', 'crop=20:20:0:0,scale=1:1', '-pix_fmt', 'rgb24', '-f', 'rawvideo')),
];

/** Receives from a guest until this many packets of each kind have arrived. */
const receive = async (guest: Joined, wanted: Partial<Record<Kind, number>>) => {
  const recording = createRecording();
  const received = { picture: 0, sound: 0 };
  const preview = await receiveFrom(await guest.address(({ whepPreviewUrl }) => whepPreviewUrl), {
    onPacket: (kind, packet) => {
      recording.add(kind, packet);
      received[kind] += 1;
    },
    onPictureLost: recording.losePicture,
    onReport: () => {},
  });
  // With nothing wanted, `hasAll` is true at once. This half second is then the time in which
  // packets could arrive, and without it a count of 0 would prove little.
  await new Promise((resolve) => setTimeout(resolve, 500));
  // Looks at the wanted kinds alone. The others are still counted, so a test can show that none
  // came.
  const hasAll = () => Object.entries(wanted).every(([kind, count]) => received[kind as Kind] >= count);
  await vi.waitFor(() => expect(hasAll()).toBe(true), 10_000);
  await preview.close();
  return { file: recording.read(), received };
};

test('the host sees and hears a guest only if both allow it', async () => {
  const guest = await join('Ana', { color: '#2d5f8b', toneHz: 500 });
  const seen = await receive(guest, { picture: 30, sound: 80 });
  const [red = 0, green = 0, blue = 0] = await colorOf(seen.file);
  // Encoding shifts colors a little, so a distance below 12 from (45, 95, 139) is near enough.
  expect(Math.hypot(red - 0x2d, green - 0x5f, blue - 0x8b)).toBeLessThan(12);
  expect(await loudness(seen.file, 500)).toBeGreaterThan(-30);
  // The counter-check: if the filter let the 500 Hz tone through here as well, the expectation
  // before would prove nothing.
  expect(await loudness(seen.file, 900)).toBeLessThan(-50);

  await guest.steer({ speech: 'Good morning everybody. Today we look at the numbers of last year.' });
  const spoken = await receive(guest, { sound: 80 });
  // Compared with the recording of the tone, in which nobody speaks. 20 dB more means ten times
  // the amplitude.
  expect(await loudness(spoken.file, 200)).toBeGreaterThan((await loudness(seen.file, 200)) + 20);

  // Each side switches off one kind: the host the sound, the guest the camera. The host's list has
  // to show both.
  await guest.decide('controls', { audioMuted: true });
  await guest.steer({ hasCamera: false });
  expect(await guest.seenByHost()).toMatchObject({ videoMuted: true, remoteAudioMuted: true });
  const muted = await receive(guest, { sound: 80 });
  // Muted sound still arrives, or `receive` would have waited in vain for its 80 packets, but it
  // is silent. A camera that is off sends no packets at all.
  expect(muted.received.picture).toBe(0);
  expect(await loudness(muted.file, 500)).toBeLessThan(-60);
});

test('an admitted guest hears what the host returns to them alone, and sees the shared picture', async () => {
  const ana = await join('Ana');
  const ben = await join('Ben');
  for (const guest of [ana, ben]) await guest.decide('admission', { status: 'approved' });
  await ana.decide('tally', { tallyState: 'program' });
  // Both addresses come from Ana's preview, yet they differ in reach: what goes to the first is
  // for her alone, what goes to the second is also seen by Ben.
  const sound = await publishTo(await ana.address(({ returnFeed }) => asFields(returnFeed).whipUrl));
  const picture = await publishTo(
    await ana.address(({ returnFeed }) => asFields(asFields(returnFeed).picture).whipUrl),
  );
  const microphone = await startMicrophone(800, {
    onPacket: (packet) => sound.lines[1]?.send(packet),
    onReport: () => {},
  });
  const camera = await startCamera(await drawClip({ name: 'Program', color: 'red', isPortrait: false }), {
    onPacket: (packet) => picture.lines[0]?.send(packet),
    onReport: () => {},
  });
  // `waitFor` repeats this until both expectations hold. That Ben sees but does not hear is as
  // important as what Ana gets.
  const isServed = async () => {
    expect(await ana.state()).toMatchObject({ hears: true, sees: true, tallyState: 'program' });
    expect(await ben.state()).toMatchObject({ hears: false, sees: true });
  };
  await vi.waitFor(isServed, 10_000);
  // Gives the recordings another second and a half of media, so that there is enough to measure.
  await new Promise((resolve) => setTimeout(resolve, 1500));
  const heard = await ana.recording();
  const other = await ben.recording();
  expect(await loudness(heard, 800)).toBeGreaterThan(-30);
  // Taken from Ben's recording, since the picture was sent through Ana's address: red here shows
  // that it is shared.
  expect((await colorOf(other))[0]).toBeGreaterThan(240);
  expect((await ana.state()).said).toEqual(expect.arrayContaining(['Tally: program', 'You hear the show.']));
  for (const source of [microphone, camera]) source.end();
  for (const connection of [sound, picture]) await connection.close();
});

test('a guest who vanishes comes back to the same place, until the host removes them', async () => {
  const guest = await join('Cem');
  await guest.decide('admission', { status: 'approved' });
  await guest.steer({ isPresent: false });
  // An absent guest keeps their place, so the host can still connect to the preview; it just
  // brings no packets.
  expect((await receive(guest, {})).received).toEqual({ picture: 0, sound: 0 });
  await guest.steer({ isPresent: true, isPortrait: true });
  await receive(guest, { picture: 30, sound: 80 });
  // The outage lasts until the guest reports another attempt. If it ended sooner, the test might
  // not have touched the recovery at all.
  await service.steer('media-outage', { isDown: true });
  await vi.waitFor(
    async () => expect((await guest.state()).said).toContainEqual(expect.stringContaining('tried again')),
    10_000,
  );
  await service.steer('media-outage', { isDown: false });
  // No step told the guest to connect again, so these packets show that it did so by itself.
  await receive(guest, { picture: 30, sound: 80 });

  await guest.steer({ message: 'Back again' });
  const { body } = await service.user('GET', `${production}/backstage/messages`, undefined, host);
  // The match covers the length of the list too: the message must have arrived exactly once.
  expect(body.messages).toMatchObject([{ body: 'Back again', sender: { name: 'Cem' } }]);

  await guest.remove();
  // The guest learns of the removal with some delay, hence the wait. Its state can still be read
  // afterwards, with the reason among what it said.
  await vi.waitFor(async () => expect(await guest.state()).toMatchObject({ hasEnded: true }), 5000);
  expect((await guest.state()).said).toContain('The host has removed you.');
});
