import { type ChildProcess, spawn } from 'node:child_process';
import { openPreset } from './rtmpPreset';

export type RtmpDestination = {
  destinationId: string;
  /** As `rtmp://host/app`. */
  server: string;
  /** Never log it, never show it in an event's message. */
  streamKey: string;
};
/** `started`: the first connection has taken something. `slow`: it takes less than there is, so pictures are left out. */
export type DestinationState = { kind: 'started' | 'failed' | 'recovered' | 'slow'; message: string };
/** What a decoder begins with, what it can do without, and what it always needs: sound, and the format of what follows. */
export type BlockKind = 'key picture' | 'picture' | 'needed';

const RETRY_AFTER_MS = [1000, 2000, 5000, 10_000];
/** A server that refuses the stream key often takes the connection first, and hangs up a moment later. */
const HELD_AFTER_MS = 5000;
/** FFmpeg reads on only while the address takes what it sends. */
const BEHIND_AFTER_MS = 1500;
const STALLED_AFTER_MS = 10_000;
const END_WITHIN_MS = 2000;
/** FFmpeg would also write files, and more. */
const RTMP_SERVER = /^(rtmps?:\/\/[^/]+)\/*(.*)$/i;

/** The picture is copied, and the sound becomes AAC, kept in step when the sender's two clocks drift apart. */
const FROM_BROWSER = [
  // A changed picture size reaches the destination as a new header inside the stream.
  ...['-map', '0:v', '-c:v', 'copy', '-bsf:v', 'extract_extradata'],
  ...['-map', '0:a', '-af', 'aresample=async=1000', '-c:a', 'aac', '-b:a', '192k', '-ar', '48000', '-ac', '2'],
];
/** It has encoded everything as a destination wants it. */
const FROM_ENCODER = ['-map', '0', '-c', 'copy'];

/** What a connection begins with, and the format of all that follows. */
export type StreamStart = { format: 'matroska' | 'flv'; bytes: Buffer };

/** Without it FFmpeg gives the stream key to whoever answers, whatever their certificate says. */
const securityOf = (host: string): string[] => (/^rtmps:/i.test(host) ? ['-tls_verify', '1'] : []);

const forwardTo = (host: string, preset: number, format: StreamStart['format']): ChildProcess =>
  // The parent's death ends it, also when the service was killed and could not.
  spawn(
    'setpriv',
    [
      ...['--pdeathsig', 'KILL', 'ffmpeg', '-hide_banner', '-loglevel', 'error'],
      ...['-progress', 'pipe:1', '-stats_period', '1'],
      ...['-probesize', '32768', '-analyzeduration', '0', '-f', format, '-i', 'pipe:0'],
      ...(format === 'flv' ? FROM_ENCODER : FROM_BROWSER),
      // Each small message of the greeting would otherwise wait 40 ms for the one before it.
      ...['-tcp_nodelay', '1', ...securityOf(host)],
      ...['-max_interleave_delta', '1000000', '-flvflags', 'no_duration_filesize'],
      ...['-fpre', '/dev/fd/3', '-f', 'flv', host],
    ],
    { stdio: ['pipe', 'pipe', 'ignore', preset] },
  );

type Given = Pick<RtmpDestination, 'server' | 'streamKey'> & {
  /** What a new connection begins with; nothing until a key picture has arrived. */
  streamStart: () => StreamStart | undefined;
  onNeedsKeyFrame: () => void;
  onState: (state: DestinationState) => void;
};

/** One address that the program is forwarded to. It is tried again for as long as it exists. */
export const createDestination = ({ server, streamKey, streamStart, onNeedsKeyFrame, onState }: Given) => {
  let forwarder: ChildProcess | undefined;
  let retry: NodeJS.Timeout | undefined;
  let failures = 0;
  let hasFailed = false;
  let hasStarted = false;
  let isEnded = false;
  let readAllAt = 0;
  let movedAt = 0;
  /** Of the present connection: it has taken something. */
  let isTaken = false;
  let isLeavingOut = false;
  let gaps = 0;

  const fail = (message: string) => {
    const delay = RETRY_AFTER_MS[Math.min(failures, RETRY_AFTER_MS.length - 1)];
    failures += 1;
    retry = setTimeout(() => {
      retry = undefined;
      onNeedsKeyFrame();
    }, delay);
    if (hasFailed) return;
    hasFailed = true;
    onState({ kind: 'failed', message });
  };

  const start = (host: string, app: string, format: StreamStart['format']): ChildProcess => {
    const preset = openPreset({ rtmp_app: app, rtmp_playpath: streamKey });
    const child = forwardTo(host, preset.descriptor, format);
    preset.close();
    let sentBytes = 0;
    let held: NodeJS.Timeout | undefined;
    const hold = () => {
      failures = 0;
      if (hasFailed) onState({ kind: 'recovered', message: 'The destination receives the stream again.' });
      hasFailed = false;
    };
    child.stdin?.on('error', () => {
      // It has ended; `exit` follows.
    });
    child.stdout?.on('data', (progress: Buffer) => {
      const total = Number(progress.toString().match(/total_size=(\d+)/)?.[1] ?? 0);
      if (total <= sentBytes) return;
      sentBytes = total;
      movedAt = performance.now();
      // What has waited for the connection is on its way now.
      if (!isTaken) readAllAt = movedAt;
      isTaken = true;
      held ??= setTimeout(hold, HELD_AFTER_MS);
      if (hasStarted || hasFailed) return;
      hasStarted = true;
      onState({ kind: 'started', message: 'The destination receives the stream.' });
    });
    const onEnd = () => {
      clearTimeout(held);
      if (forwarder !== child) return;
      forwarder = undefined;
      if (isEnded) return;
      fail(
        sentBytes > 0 ? 'The connection to the destination was lost.' : 'The destination did not accept the stream.',
      );
    };
    child.on('exit', onEnd);
    child.on('error', onEnd);
    return child;
  };

  const open = ({ format, bytes }: StreamStart): ChildProcess | undefined => {
    const [, host, app = ''] = RTMP_SERVER.exec(server) ?? [];
    if (!host) {
      fail('The address of the destination is not an RTMP address.');
      return undefined;
    }
    try {
      const child = start(host, app, format);
      child.stdin?.write(bytes);
      return child;
    } catch (error) {
      // The other destinations go on.
      console.error(error);
      fail('The connection to the destination could not be started on this computer.');
      return undefined;
    }
  };

  /** On a line that is too narrow a whole picture now and then is worth more than a new connection every few seconds. */
  const isLeftOut = (kind: BlockKind, now: number): boolean => {
    if (kind === 'needed' || !isTaken) return false;
    if (now - readAllAt <= BEHIND_AFTER_MS) isLeavingOut &&= kind !== 'key picture';
    else if (!isLeavingOut) {
      isLeavingOut = true;
      gaps += 1;
      // Once or twice happens to every line.
      if (gaps === 3)
        onState({ kind: 'slow', message: 'The connection is too slow for this quality: pictures are left out.' });
    }
    return isLeavingOut;
  };

  return {
    write: (block: Buffer, kind: BlockKind) => {
      if (isEnded || retry) return;
      const now = performance.now();
      if (!forwarder) {
        const beginning = kind === 'key picture' && streamStart();
        if (!beginning) return;
        forwarder = open(beginning);
        if (!forwarder) return;
        readAllAt = now;
        movedAt = now;
        isTaken = false;
        isLeavingOut = false;
      }
      if (!forwarder.stdin?.writableLength) {
        readAllAt = now;
        movedAt = now;
      }
      if (now - movedAt > STALLED_AFTER_MS) forwarder.kill('SIGKILL');
      else if (!isLeftOut(kind, now)) forwarder.stdin?.write(block);
    },
    end: async () => {
      isEnded = true;
      clearTimeout(retry);
      const child = forwarder;
      if (!child || child.exitCode !== null || child.signalCode !== null) return;
      const ended = new Promise((resolve) => child.once('exit', resolve));
      const force = setTimeout(() => child.kill('SIGKILL'), END_WITHIN_MS);
      child.stdin?.end();
      await ended;
      clearTimeout(force);
    },
  };
};
export type Destination = ReturnType<typeof createDestination>;
