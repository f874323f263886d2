/*
 * Tells whether a source may be edited and whether its kind can be duplicated. The edit check and
 * the button label both rest on `isSourceLocked`, so they cannot disagree.
 */
import type { SourceKind } from './canvasPreviews';

type Lockable = { locked?: unknown };

/**
 * Only a literal `true` locks. A missing source, or a value such as 1 or 'true', counts as
 * unlocked.
 */
export const isSourceLocked = (source: Lockable | null | undefined): boolean => source?.locked === true;
export const canEditSource = (source: Lockable | null | undefined): boolean => !isSourceLocked(source);
export const lockActionLabel = (source: Lockable | null | undefined): string =>
  isSourceLocked(source) ? 'Unlock' : 'Lock';

type DuplicationRule = { supported: boolean; reason?: string };

/**
 * The `Record` type makes a new source kind fail to compile until it has a rule here.
 */
export const SOURCE_DUPLICATION_RULES: Readonly<Record<Exclude<SourceKind, 'overlay'>, DuplicationRule>> = {
  camera: { supported: true },
  image: { supported: true },
  screen: { supported: true },
  remote: { supported: true },
  web: {
    supported: false,
    reason: 'A web overlay runs its own page. Add a second overlay to show the same address twice.',
  },
  media: {
    supported: false,
    reason: 'A media source has one playhead. Add the file again to run it a second time.',
  },
  text: { supported: true },
};

export const duplicationRuleOf = (kind: keyof typeof SOURCE_DUPLICATION_RULES): DuplicationRule =>
  SOURCE_DUPLICATION_RULES[kind];
