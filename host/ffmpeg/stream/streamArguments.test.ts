/*
 * Checks the FFmpeg command and the address parser as pure functions, without starting a process.
 * The command cases look for fragments in the joined arguments, so they fix the order of
 * neighbouring options but leave the rest free to change.
 */
import { expect, test } from 'vitest';
import { readOutputAddress } from './outputAddress';
import { buildFfmpegCommand, type StreamRequest } from './streamArguments';

/**
 * The key is a word that no argument contains otherwise, so that each case can prove its absence.
 */
const OUTPUT = { server: 'rtmp://a.example', app: 'live', streamKey: 'secret' };
/**
 * Without a resolution, the size falls back to 1920x1080, so these two modes alone make a large
 * capture, to which the sound correction applies.
 */
const CAPTURED = { inputMode: 'preview-mjpeg', audioInputMode: 'pcm-pipe' } as const;
/**
 * An explicit `output: undefined` replaces the default here, which the case without an address
 * needs.
 */
const build = (request: Partial<StreamRequest>) =>
  buildFfmpegCommand({ encoder: 'libx264', output: OUTPUT, ...request });

// Each row holds a name, the request, the fragments that must appear and those that must not. The
// odd inputs test limits: -400 ms is cut to 250, 37.6 ms rounds to 38 and becomes 0.038 seconds,
// and 90 pictures per second become 60.
test.each<[string, Partial<StreamRequest>, string[], string[]]>([
  [
    'copies what the page has encoded',
    { inputMode: 'webcodecs-h264', audioInputMode: 'muxed-fmp4' },
    ['-map 0:a:0 -c:v copy -c:a copy'],
    ['anullsrc', '-b:v'],
  ],
  ['delays a sound that leads', { ...CAPTURED, avSyncCorrectionMs: -400 }, ['adelay=250:all=1'], ['-itsoffset']],
  [
    'delays a picture that leads',
    { ...CAPTURED, avSyncCorrectionMs: 37.6 },
    ['-itsoffset 0.038 -i pipe:0'],
    ['adelay'],
  ],
  [
    'corrects no generated silence',
    { ...CAPTURED, audioInputMode: 'silent', avSyncCorrectionMs: -40 },
    ['-shortest'],
    ['adelay'],
  ],
  [
    'encodes a large picture with several threads',
    { ...CAPTURED, quality: { resolution: '1080x1920', lowLatency: true } },
    ['-preset ultrafast', '-bufsize 3500k'],
    ['zerolatency'],
  ],
  [
    'encodes a small one at once',
    { ...CAPTURED, quality: { resolution: '1280x720', lowLatency: true } },
    ['zerolatency', '-b:v 2200k'],
    [],
  ],
  [
    'keeps what is out of bounds within them',
    { ...CAPTURED, audioSampleRate: 200_000, audioChannels: 6, previewInputFps: 90, quality: { fps: 90 } },
    ['-ar 96000 -ac 2 -i pipe:3', '-framerate 60', '-g 120'],
    [],
  ],
  [
    'feeds a hardware encoder in the form that it takes',
    { ...CAPTURED, encoder: 'h264_qsv', pixel: { preInput: ['-init'], filter: ['-vf', 'upload'] } },
    ['-init -fflags', '-map 1:a -vf upload -c:v h264_qsv'],
    ['-pix_fmt'],
  ],
  [
    'turns a placeholder as the broadcast stands',
    { isPlaceholder: true, quality: { resolution: '1920x1080', orientation: 'portrait' } },
    ['color=c=black:size=1080x1920'],
    [],
  ],
  [
    'is silent when a placeholder takes the place of a picture with sound',
    { ...CAPTURED, inputMode: '', isPlaceholder: true },
    ['color=c=black', 'anullsrc', '-ar 44100 -ac 1'],
    ['pipe:3'],
  ],
  ['goes nowhere without an address', { output: undefined }, ['-f null -'], ['rtmp']],
])('a stream %s', (_name, request, present, absent) => {
  const args = build(request).args.join(' ');
  for (const part of present) expect(args).toContain(part);
  // These hold for every row: the key must not reach the arguments.
  for (const part of [...absent, 'secret', 'nobuffer']) expect(args).not.toContain(part);
});

// A slash after the question mark belongs to the key and does not split the path. A single path
// segment is the app, with an empty key.
test.each([
  ['rtmp://a.example/live/key', { server: 'rtmp://a.example', app: 'live', streamKey: 'key' }],
  [
    'RTMPS://a.example:443/vero/7/token?a=/b',
    { server: 'RTMPS://a.example:443', app: 'vero/7', streamKey: 'token?a=/b' },
  ],
  ['rtmp://a.example/live', { server: 'rtmp://a.example', app: 'live', streamKey: '' }],
  ['', undefined],
])('the address %s', (address, parts) => expect(readOutputAddress(address)).toEqual(parts));

// The row with a line break matters for the key file, where `f=mp4` would become an option of its
// own.
test.each([
  '/home/ines/film.flv',
  'file:///film.flv',
  'tcp://a.example/x',
  'rtmp://a.example/live/k\nf=mp4',
  'rtmp://a.example',
])('the address %j is refused', (address) => expect(() => readOutputAddress(address)).toThrow('rtmp://'));
