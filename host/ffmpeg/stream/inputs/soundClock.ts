/** Smaller differences cannot be heard, and come from the computer's own jitter. */
const TOLERANCE_MS = 20;
/** Sound may arrive late, but never early. So the earliest of several pieces shows whether any sound is missing. */
const JUDGED_AFTER_MS = 250;
/** After such a pause, a busy page sends the held-back sound at once. */
const HELD_BACK_AFTER_MS = 100;
/** FFmpeg would delay the picture to wait for sound. Sound that is later than this is lost. */
const MISSING_AFTER_MS = 600;
const FILL_UNTIL_MS = 300;
/** A page that was frozen sends old sound all at once. It is dropped. */
const TOO_EARLY_MS = 300;
/** How much sound from before the first picture is kept. It covers the time that the picture needed to arrive. */
const KEPT_MS = 12_000;

type Given = { rate: number; channels: number; write: (bytes: Uint8Array) => void };
type Heard = { bytes: Uint8Array; at: number };

/**
 * Raw sound has no timestamps, so only its length tells when each part was heard. This keeps it as long as the time
 * that has passed: missing sound becomes silence, and surplus sound is dropped.
 */
export const createSoundClock = ({ rate, channels, write }: Given) => {
  const sampleBytes = 2 * channels;
  const bytesIn = (ms: number) => Math.round((ms * rate) / 1000) * sampleBytes;
  const msOf = (bytes: number) => (bytes / sampleBytes / rate) * 1000;
  let openedAt: number | undefined;
  let early: Heard[] = [];
  let written = 0;
  let surplusMs = 0;
  let judged = { since: 0, earliestMs: Number.NEGATIVE_INFINITY };
  let lastAt = 0;

  const put = (bytes: Uint8Array) => {
    written += bytes.byteLength;
    write(bytes);
  };
  /** How far the sound reaches beyond this moment. */
  const aheadMs = (at: number) => msOf(written) - (at - (openedAt ?? at));

  const judge = (at: number) => {
    if (at - judged.since < JUDGED_AFTER_MS) return;
    if (judged.earliestMs < -TOLERANCE_MS) put(new Uint8Array(bytesIn(-judged.earliestMs)));
    surplusMs = judged.earliestMs > TOLERANCE_MS ? judged.earliestMs : 0;
    judged = { since: at, earliestMs: Number.NEGATIVE_INFINITY };
  };

  const place = ({ bytes, at }: Heard) => {
    const whole = bytes.byteLength - (bytes.byteLength % sampleBytes);
    const left = Math.min(whole, bytesIn(surplusMs));
    surplusMs = Math.max(0, surplusMs - msOf(left));
    if (at - lastAt > HELD_BACK_AFTER_MS) judged = { since: at, earliestMs: Number.NEGATIVE_INFINITY };
    lastAt = at;
    if (aheadMs(at) > TOO_EARLY_MS) return;
    if (whole > left) put(bytes.subarray(left, whole));
    judged.earliestMs = Math.max(judged.earliestMs, aheadMs(at));
    judge(at);
  };

  return {
    /** Call it with the time of the first picture. The sound begins there, and moves if a later estimate is earlier. */
    open: (at: number) => {
      if (openedAt !== undefined) {
        openedAt = Math.min(openedAt, at);
        return;
      }
      openedAt = at;
      judged.since = at;
      const heard = early.filter((one) => one.at > at);
      early = [];
      const [first] = heard;
      if (first) surplusMs = Math.max(0, msOf(first.bytes.byteLength) - (first.at - at));
      for (const one of heard) place(one);
    },
    /** False while the sound waits for the first picture. */
    hear: (bytes: Uint8Array, at: number): boolean => {
      if (openedAt !== undefined) {
        place({ bytes, at });
        return true;
      }
      early = [...early.filter((one) => at - one.at < KEPT_MS), { bytes, at }];
      return false;
    },
    /** Adds silence when sound stops arriving, so that the picture continues. */
    fill: (at: number) => {
      if (openedAt === undefined || -aheadMs(at) < MISSING_AFTER_MS) return;
      put(new Uint8Array(bytesIn(-aheadMs(at) - FILL_UNTIL_MS)));
    },
    writtenMs: () => msOf(written),
  };
};
