import { fieldsOf, isRecord, textOf } from '../../../bridge/reading';
import { type Orientation, orientationOf } from './frame';
import { finiteOr, listOf } from './numbers';

/** Somebody or something with a tile on a webinar's stage. */
export type StageItem = {
  /** Of its layer. */
  id: string;
  kind: 'host' | 'guest' | 'screen' | 'guest-screen';
  /** Width by height of the whole picture, and of what its tile makes room for. */
  aspect: number;
  shape: number;
};

export const STAGE_MODES = ['speaker', 'gallery', 'side-by-side', 'screen-corner', 'screen-pip'] as const;
export type StageMode = (typeof STAGE_MODES)[number];

/** For what a stage was arranged last. As long as nothing of it is new, everything stays where the operator has it. */
export type StagePlan = {
  mode: StageMode;
  orientation: Orientation;
  /** The first ones have the large tiles. */
  items: readonly StageItem[];
  /** Those that were there, and those that have had their place upon another one. */
  screens: readonly string[];
  stacked: readonly string[];
  /** The layers of those who have been seen here: where these lie is the operator's business. */
  people: readonly string[];
  /** What the operator had chosen, for a page that takes over. */
  wishes: Readonly<Record<string, unknown>>;
};

const KINDS = ['host', 'guest', 'screen', 'guest-screen'] as const;

const restoreItem = (saved: unknown): StageItem[] => {
  const { id, kind, aspect, shape } = fieldsOf(saved);
  const known = KINDS.find((one) => one === kind);
  const whole = finiteOr(aspect, 0);
  const shown = finiteOr(shape, 0);
  return textOf(id) && known && whole > 0 && shown > 0
    ? [{ id: textOf(id), kind: known, aspect: whole, shape: shown }]
    : [];
};

export const restoreStagePlan = (saved: unknown): StagePlan | null => {
  if (!isRecord(saved)) return null;
  const mode = STAGE_MODES.find((one) => one === saved.mode);
  return mode
    ? {
        mode,
        orientation: orientationOf(saved.orientation),
        items: listOf(saved.items).flatMap(restoreItem),
        screens: listOf(saved.screens).map(textOf),
        stacked: listOf(saved.stacked).map(textOf),
        people: listOf(saved.people).map(textOf),
        wishes: fieldsOf(saved.wishes),
      }
    : null;
};
