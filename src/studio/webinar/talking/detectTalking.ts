import type { PersonId } from '../stage/choices';

/** Somebody whose microphone is open, and how loud it is now, as `levels.activity` says it. */
export type Voice = { id: PersonId; level: number };

type Speech = {
  beganAt: number;
  /** Never empty. */
  lately: readonly { at: number; level: number }[];
};
export type Talking = {
  /** Nobody after a while of silence. */
  id: PersonId | null;
  /** When they were last heard with more than a remark. */
  heardAt: number;
  speeches: ReadonlyMap<PersonId, Speech>;
};
export const NOBODY_TALKS: Talking = { id: null, heardAt: Number.NEGATIVE_INFINITY, speeches: new Map() };

/** A quiet speaker is above it, the noise of a room is not. */
const SPEECH_LEVEL = 0.018;
/** Words are this far apart at most, of somebody who goes on. */
const WORDS_APART_MS = 500;
/** "Yes, right" is shorter. */
const MORE_THAN_A_REMARK_MS = 1000;
/** Who talks may think for as long before somebody else is the one who talks. */
const THINKS_FOR_MS = 1000;
/** Who is heard again meanwhile has longer: they may be going on, or only say "yes, right" to the next one. */
const SILENT_AFTER_MS = 1800;

const listen = (known: Speech | undefined, level: number, now: number): Speech | undefined => {
  const before = known?.lately.filter(({ at }) => now - at <= WORDS_APART_MS) ?? [];
  const lately = level > SPEECH_LEVEL ? [...before, { at: now, level }] : before;
  return lately.length > 0 ? { beganAt: before.length > 0 && known ? known.beganAt : now, lately } : undefined;
};

const isMoreThanARemark = ({ beganAt, lately }: Speech): boolean =>
  (lately.at(-1)?.at ?? beganAt) - beganAt >= MORE_THAN_A_REMARK_MS;
const loudestOf = ({ lately }: Speech): number => Math.max(...lately.map(({ level }) => level));

/**
 * Asked ten times a second. Whoever talks keeps the word until they have been silent for a while and somebody else
 * has talked for longer than it takes to agree: neither a pause, nor a "yes", nor two voices at once change anything.
 */
export const detectTalking = (before: Talking, voices: readonly Voice[], now: number): Talking => {
  const speeches = new Map<PersonId, Speech>();
  for (const { id, level } of voices) {
    const speech = listen(before.speeches.get(id), level, now);
    if (speech) speeches.set(id, speech);
  }
  const own = speeches.get(before.id ?? '');
  const heardAt = (own && isMoreThanARemark(own) && own.lately.at(-1)?.at) || before.heardAt;
  const same = { ...before, heardAt, speeches };
  if (now - heardAt < (own ? SILENT_AFTER_MS : THINKS_FOR_MS)) return same;

  const [next] = [...speeches]
    .filter(([, speech]) => isMoreThanARemark(speech) && speech.lately.at(-1)?.at === now)
    .sort(([, a], [, b]) => loudestOf(b) - loudestOf(a));
  if (next) return { id: next[0], heardAt: now, speeches };
  return !own && now - heardAt > SILENT_AFTER_MS ? { ...same, id: null } : same;
};
