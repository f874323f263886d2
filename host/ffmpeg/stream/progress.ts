import { type FfmpegProgress, secondsSent } from '../../../bridge/broadcast/ffmpegStream';

export const NO_PROGRESS: FfmpegProgress = {
  frame: 0,
  fps: 0,
  q: 0,
  sizeKiB: 0,
  bitrateKbps: 0,
  speed: '0x',
  time: '00:00:00.00',
  dup: 0,
  drop: 0,
};

const KIB_IN: Record<string, number> = { '': 1, kb: 1, kib: 1, mb: 1024, mib: 1024, b: 1 / 1024 };
const SIZE = /size=\s*([\d.]+)\s*(KiB|MiB|kB|MB|B)?/i;
const NUMBERS = {
  frame: /frame=\s*(\d+)/i,
  fps: /fps=\s*([\d.]+)/i,
  q: /\bq=\s*(-?[\d.]+)/i,
  bitrateKbps: /bitrate=\s*([\d.]+)kbits\/s/i,
  dup: /dup=\s*(\d+)/i,
  drop: /drop=\s*(\d+)/i,
};
const WORDS = { speed: /speed=\s*([\d.]+x|N\/A)/i, time: /time=\s*([\d:.]+)/i };

const foundIn = (line: string, patterns: Record<string, RegExp>): [string, string][] =>
  Object.entries(patterns).flatMap(([name, pattern]) => {
    const [, value] = pattern.exec(line) ?? [];
    return value === undefined ? [] : [[name, value]];
  });

/**
 * Reads one of FFmpeg's progress lines; `undefined` for any other line. Missing values stay as they were. The
 * description of a generated picture contains the same words, but is not progress.
 */
export const parseProgress = (line: string, before: FfmpegProgress): FfmpegProgress | undefined => {
  if (!/^(frame|size)=/i.test(line)) return undefined;
  const [, size, unit = ''] = SIZE.exec(line) ?? [];
  const numbers = foundIn(line, NUMBERS).map(([name, value]) => [name, Number(value) || 0]);
  return {
    ...before,
    ...Object.fromEntries([...numbers, ...foundIn(line, WORDS)]),
    ...(size !== undefined && { sizeKiB: Math.round(Number(size) * (KIB_IN[unit.toLowerCase()] ?? 1)) || 0 }),
  };
};

export const hasOutput = ({ frame, fps, bitrateKbps, sizeKiB }: FfmpegProgress): boolean =>
  frame > 0 || fps > 0 || bitrateKbps > 0 || sizeKiB > 0;

const TOLD_EVERY_MS = 60_000;
const TOO_SLOW = 0.98;

/** Writes the progress to the event log once a minute, so that a long stream does not fill it. */
export const createProgressLog = (tell: (line: string) => void, now: () => number) => {
  let told: { at: number; sent: number } | undefined;

  return (progress: FfmpegProgress) => {
    const at = now();
    if (told && at - told.at < TOLD_EVERY_MS) return;
    const sent = secondsSent(progress);
    const recentSpeed = told ? ((sent - told.sent) * 1000) / (at - told.at) : 1;
    told = { at, sent };
    const { frame, fps, speed, time, bitrateKbps, sizeKiB, dup, drop } = progress;
    const rate = `fps=${fps} bitrate=${Math.round(bitrateKbps)}kbps`;
    tell(
      `[ffmpeg:metrics] speed=${speed} ${rate} frame=${frame} time=${time} size=${sizeKiB}KiB dup=${dup} drop=${drop}`,
    );
    if (recentSpeed < TOO_SLOW)
      tell(`[ffmpeg:warning] speed dropped below realtime: ${recentSpeed.toFixed(3)}x. Target is >= 1.0x. ${rate}`);
  };
};

const FIRST_NOTICES = 3;
const NOTICE_EVERY_MS = 10_000;

/**
 * FFmpeg warns about each packet whose timestamp it has corrected. This writes one line for many of them. True for such
 * a warning.
 */
export const createTimeNotice = (tell: (line: string) => void, now: () => number) => {
  let count = 0;
  let toldAt = 0;
  return (line: string): boolean => {
    if (!/non-monoton(ic|ous) dts/i.test(line)) return false;
    count += 1;
    if (count > FIRST_NOTICES && now() - toldAt <= NOTICE_EVERY_MS) return true;
    toldAt = now();
    tell(`[ffmpeg:timestamp] Non-monotonic DTS warnings are being corrected by FFmpeg. count=${count}`);
    return true;
  };
};
