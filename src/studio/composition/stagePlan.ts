import { fieldsOf, isRecord, textOf } from '../../../bridge/reading';
import { type Orientation, orientationOf } from './frame';
import { finiteOr, listOf } from './values';

const KINDS = ['host', 'guest', 'screen', 'guest-screen'] as const;

/** A person or a shared screen with a tile on a webinar's stage. */
export type StageItem = {
  /** The id of its layer. */
  id: string;
  kind: (typeof KINDS)[number];
  /** Width by height: `aspect` of the whole picture, `shape` of the part that its tile shows. */
  aspect: number;
  shape: number;
};

export const STAGE_MODES = ['speaker', 'gallery', 'side-by-side', 'screen-corner', 'screen-pip'] as const;
export type StageMode = (typeof STAGE_MODES)[number];

/** What Studio saw when it last arranged the stage. It arranges the stage again only when this changes. */
export type StagePlan = {
  mode: StageMode;
  orientation: Orientation;
  /** The first items have the large tiles. */
  items: readonly StageItem[];
  /** The shared screens that have been on the stage, and those that have been placed on top of another one. */
  screens: readonly string[];
  stacked: readonly string[];
  /** The layers of people who have been on the stage. The operator decides where these are in the stack. */
  people: readonly string[];
  /** The pictures, films and web overlays that people have stood in front of. */
  backgrounds: readonly string[];
  /** The operator's choices, for a page that takes over. */
  wishes: Readonly<Record<string, unknown>>;
};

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
        backgrounds: listOf(saved.backgrounds).map(textOf),
        wishes: fieldsOf(saved.wishes),
      }
    : null;
};
