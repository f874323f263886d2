import { fieldsOf, isRecord } from '../../../bridge/reading';
import { type Box, listOf, normalizeCrop, type SourceBox } from '../composition';

/**
 * Helpers for reading saved values, which may be damaged or come from another release. Each value is checked alone. A
 * value of the wrong type counts as not saved.
 */

export const textsOf = (value: unknown): string[] =>
  listOf(value).filter((entry): entry is string => typeof entry === 'string');

const isLike = (sample: unknown, value: unknown): boolean => {
  if (typeof sample === 'object') return isRecord(value);
  return typeof value === typeof sample && value !== Infinity && value !== -Infinity;
};

/** Keeps the entries of a map that have the type of the sample. */
export const entriesLike = <Value>(sample: Value, saved: unknown): Record<string, Value> =>
  Object.fromEntries(Object.entries(fieldsOf(saved)).filter(([, value]) => isLike(sample, value))) as Record<
    string,
    Value
  >;

/** Keeps the members that have the type of the model's, and those that the model does not have. */
export const membersLike = <Model extends object>(model: Model, saved: unknown): Partial<Model> =>
  Object.fromEntries(
    Object.entries(fieldsOf(saved)).filter(
      ([name, value]) => !Object.hasOwn(model, name) || isLike(model[name as keyof Model], value),
    ),
  ) as Partial<Model>;

const BOX = { x: 0, y: 0, w: 0, h: 0, rotation: 0, crop: {} };

export const restoreBox = (saved: unknown, usual: SourceBox): SourceBox => {
  const { x, y, w, h, rotation, crop } = { ...usual, ...membersLike(BOX, saved) };
  return {
    x,
    y,
    w,
    h,
    ...(rotation !== undefined && { rotation }),
    ...(isRecord(crop) && { crop: normalizeCrop(crop) }),
  };
};

export const isBox = (value: unknown): value is Box =>
  isRecord(value) && [value.x, value.y, value.w, value.h].every(Number.isFinite);
