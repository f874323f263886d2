import type { PersonId } from '../stage/choices';

/** Somebody whose microphone is open, and how loud it is now, as `levels.activity` says it. */
export type Voice = { id: PersonId; level: number };

type Speech = { beganAt: number; lately: readonly { at: number; level: number }[] };
export type Talking = {
  /** Whoever talked last, also while everybody is silent. */
  id: PersonId | null;
  heardAt: number;
  speeches: ReadonlyMap<PersonId, Speech>;
};
export const NOBODY_TALKS: Talking = { id: null, heardAt: Number.NEGATIVE_INFINITY, speeches: new Map() };

/** A quiet speaker is above it, the noise of a room is not. */
const SPEECH_LEVEL = 0.018;
/** Words are this far apart at most, of somebody who goes on. */
const WORDS_APART_MS = 500;
/** Who talks may think for as long before somebody else is the one who talks. */
const THINKS_FOR_MS = 1000;
/** "Yes, right" is shorter. */
const HAS_SOMETHING_TO_SAY_MS = 1000;
const SILENT_AFTER_MS = 1800;

const listen = (known: Speech | undefined, level: number, now: number): Speech | undefined => {
  const before = known?.lately.filter(({ at }) => now - at <= WORDS_APART_MS) ?? [];
  const lately = level > SPEECH_LEVEL ? [...before, { at: now, level }] : before;
  return lately.length > 0 ? { beganAt: before.length > 0 && known ? known.beganAt : now, lately } : undefined;
};

const loudestOf = ({ lately }: Speech): number => Math.max(...lately.map(({ level }) => level));

/**
 * Asked ten times a second. Whoever talks keeps the word until they have been silent for a while and somebody else
 * has talked for longer than it takes to agree: neither a pause, nor a "yes", nor two voices at once change anything.
 */
export const detectTalking = (before: Talking, voices: readonly Voice[], now: number): Talking => {
  const speeches = new Map<PersonId, Speech>();
  const heard: { id: PersonId; speech: Speech }[] = [];
  for (const { id, level } of voices) {
    const speech = listen(before.speeches.get(id), level, now);
    if (speech) speeches.set(id, speech);
    if (speech && level > SPEECH_LEVEL) heard.push({ id, speech });
  }
  if (heard.some(({ id }) => id === before.id)) return { id: before.id, heardAt: now, speeches };
  if (now - before.heardAt < THINKS_FOR_MS) return { ...before, speeches };
  const [next] = heard
    .filter(({ speech }) => now - speech.beganAt >= HAS_SOMETHING_TO_SAY_MS)
    .sort((a, b) => loudestOf(b.speech) - loudestOf(a.speech));
  return next ? { id: next.id, heardAt: now, speeches } : { ...before, speeches };
};

/** Nobody, once it has been silent for a while. */
export const talkingNow = ({ id, heardAt }: Talking, now: number): PersonId | null =>
  now - heardAt > SILENT_AFTER_MS ? null : id;
