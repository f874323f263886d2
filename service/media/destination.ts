import { type ChildProcess, spawn } from 'node:child_process';
import { openPreset } from './rtmpPreset';

export type RtmpDestination = {
  destinationId: string;
  /** For example `rtmp://host/app`. */
  server: string;
  /** Never log it, and never show it in an event's message. */
  streamKey: string;
};
/** `started`: the first connection has accepted data. `slow`: it is too slow, so pictures are left out. */
export type DestinationState = { kind: 'started' | 'failed' | 'recovered' | 'slow'; message: string };
/** A decoder can start with a key picture, and can do without other pictures. It always needs sound and format data. */
export type BlockKind = 'key picture' | 'picture' | 'needed';

const RETRY_AFTER_MS = [1000, 2000, 5000, 10_000];
/** A server that refuses the stream key often accepts the connection first, and closes it a moment later. */
const HELD_AFTER_MS = 5000;
/** Some take longer. */
const LASTS_MS = 10_000;
/** FFmpeg reads only as fast as the address accepts data. */
const BEHIND_AFTER_MS = 1500;
const STALLED_AFTER_MS = 10_000;
/** One or two short gaps are normal on any line. On one that hardly carries the sound, the first gap never ends. */
const MOST_GAPS = 2;
const LONGEST_GAP_MS = 6000;
/** FFmpeg reports each second how much it has sent. */
const MOVES_WITHIN_MS = 2500;
const END_WITHIN_MS = 2000;
/** Only RTMP addresses are allowed: FFmpeg would also write files, and more. */
const RTMP_SERVER = /^(rtmps?:\/\/[^/]+)\/*(.*)$/i;

/** Copies the picture, and encodes the sound as AAC, in sync even when the sender's two clocks drift apart. */
const FROM_BROWSER = [
  // A changed picture size reaches the destination as a new header inside the stream.
  ...['-map', '0:v', '-c:v', 'copy', '-bsf:v', 'extract_extradata'],
  ...['-map', '0:a', '-af', 'aresample=async=1000', '-c:a', 'aac', '-b:a', '192k', '-ar', '48000', '-ac', '2'],
];
/** The encoder already sends the formats that a destination wants. */
const FROM_ENCODER = ['-map', '0', '-c', 'copy'];

/** The first bytes of a connection, and the format of everything after them. */
export type StreamStart = { format: 'matroska' | 'flv'; bytes: Buffer };

/** Checks the certificate. Without this, FFmpeg sends the stream key to any server that answers. */
const securityOf = (host: string): string[] => (/^rtmps:/i.test(host) ? ['-tls_verify', '1'] : []);

const forwardTo = (host: string, preset: number, format: StreamStart['format']): ChildProcess =>
  // `setpriv` ends FFmpeg with the service, even if the service is killed.
  spawn(
    'setpriv',
    [
      ...['--pdeathsig', 'KILL', 'ffmpeg', '-hide_banner', '-loglevel', 'error'],
      ...['-progress', 'pipe:1', '-stats_period', '1'],
      ...['-probesize', '32768', '-analyzeduration', '0', '-f', format, '-i', 'pipe:0'],
      ...(format === 'flv' ? FROM_ENCODER : FROM_BROWSER),
      // No `-tcp_nodelay`: FFmpeg writes each RTMP chunk by itself, and each would leave in a packet of its own.
      ...securityOf(host),
      ...['-max_interleave_delta', '1000000', '-flvflags', 'no_duration_filesize'],
      ...['-fpre', '/dev/fd/3', '-f', 'flv', host],
    ],
    { stdio: ['pipe', 'pipe', 'ignore', preset] },
  );

type Given = Pick<RtmpDestination, 'server' | 'streamKey'> & {
  /** The start of a new connection; `undefined` until a key picture has arrived. */
  streamStart: () => StreamStart | undefined;
  onNeedsKeyFrame: () => void;
  onState: (state: DestinationState) => void;
};

/** Forwards the program to one address, and keeps retrying for as long as the destination exists. */
export const createDestination = ({ server, streamKey, streamStart, onNeedsKeyFrame, onState }: Given) => {
  let forwarder: ChildProcess | undefined;
  let retry: NodeJS.Timeout | undefined;
  let failures = 0;
  let hasFailed = false;
  let hasStarted = false;
  let isEnded = false;
  let readAllAt = 0;
  let movedAt = 0;
  /** Says whether the present connection has accepted data. */
  let isTaken = false;
  let isLeavingOut = false;
  let gaps = 0;
  /** When the present gap began, or the connection went on after it had stopped. */
  let slowSince = 0;
  let isCalledSlow = false;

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
    let takenAt = 0;
    let held: NodeJS.Timeout | undefined;
    const hold = () => {
      failures = 0;
      hasStarted = true;
      if (hasFailed) onState({ kind: 'recovered', message: 'The destination receives the stream again.' });
      hasFailed = false;
    };
    child.stdin?.on('error', () => {
      // FFmpeg has ended; `exit` follows.
    });
    child.stdout?.on('data', (progress: Buffer) => {
      const total = Number(progress.toString().match(/total_size=(\d+)/)?.[1] ?? 0);
      if (total <= sentBytes) return;
      sentBytes = total;
      movedAt = performance.now();
      takenAt ||= movedAt;
      // The data that waited for the connection is only being sent now.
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
      if (!takenAt) fail('The stream does not arrive.');
      else if (performance.now() - takenAt < LASTS_MS) fail('The stream ended within seconds.');
      else fail('The connection to the destination was lost.');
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
      // Keep the other destinations running.
      console.error(error);
      fail('The connection to the destination could not be started on this computer.');
      return undefined;
    }
  };

  /** On a slow line, a whole picture now and then is better than a new connection every few seconds. */
  const isLeftOut = (kind: BlockKind, now: number): boolean => {
    if (kind === 'needed' || !isTaken) return false;
    if (now - readAllAt <= BEHIND_AFTER_MS) isLeavingOut &&= kind !== 'key picture';
    else if (!isLeavingOut) {
      isLeavingOut = true;
      gaps += 1;
    }
    // A connection that has stopped is not slow. It may go on at full speed.
    if (!isLeavingOut || now - movedAt > MOVES_WITHIN_MS) slowSince = now;
    if (!isCalledSlow && (gaps > MOST_GAPS || now - slowSince > LONGEST_GAP_MS)) {
      isCalledSlow = true;
      onState({ kind: 'slow', message: 'The connection is too slow for this quality, so pictures are left out.' });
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
