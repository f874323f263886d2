import type { PersonId } from '../stage/choices';

/** Somebody with an open microphone, and its level now (`levels.activity`). */
export type Voice = { id: PersonId; level: number };

type Speech = {
  beganAt: number;
  /** Never empty. */
  lately: readonly { at: number; level: number }[];
};
export type Talking = {
  /** `null` after a while of silence. */
  id: PersonId | null;
  /** When they last said more than a remark. */
  heardAt: number;
  speeches: ReadonlyMap<PersonId, Speech>;
};
export const NOBODY_TALKS: Talking = { id: null, heardAt: Number.NEGATIVE_INFINITY, speeches: new Map() };

/** Above the noise of a room and below a quiet speaker. */
const SPEECH_LEVEL = 0.018;
/** A longer pause between two words ends the speech. */
const WORDS_APART_MS = 500;
/** Anything shorter is a remark, such as "yes, right". */
const MORE_THAN_A_REMARK_MS = 1000;
/** A speaker may pause for this long before somebody else takes over. */
const THINKS_FOR_MS = 1000;
/** The pause is longer if the speaker is heard again: they may continue, or only agree with the next one. */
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
 * Finds out who is talking. Call it ten times a second. Somebody else takes over only if the speaker has been silent
 * for a while and the other one says more than a remark. So pauses, a "yes" or two voices at once change nothing.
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
