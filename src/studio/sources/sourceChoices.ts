/*
 * Turns a fixed table of source kinds into choices for the user. The caller passes one function
 * for each kind it can add, and the choices keep the order of the table.
 */
import {
  Cable,
  FileHeadphone,
  Film,
  Globe,
  Image,
  Mic,
  Monitor,
  Piano,
  Type,
  UserRoundPlus,
  Video,
} from 'lucide-react';
import type { IconDrawing } from '../../ui';

/**
 * `as const` keeps each key a literal, so `SourceChoiceKey` follows from this table: a new row
 * extends the type as well.
 */
const SOURCE_KINDS = [
  { key: 'camera', label: 'Camera', icon: Video },
  { key: 'screen', label: 'Screen share', icon: Monitor },
  { key: 'video', label: 'Video', icon: Film },
  { key: 'audio', label: 'Audio file', icon: FileHeadphone },
  { key: 'audio-source', label: 'Audio source', icon: Mic },
  { key: 'daw-audio', label: 'DAW Audio', icon: Piano },
  { key: 'image', label: 'Image', icon: Image },
  { key: 'text', label: 'Text', icon: Type },
  { key: 'web', label: 'Web overlay', icon: Globe },
  { key: 'guest', label: 'Guest invite', icon: UserRoundPlus },
  { key: 'rtmp', label: 'RTMP input', icon: Cable },
] as const;

export type SourceChoiceKey = (typeof SOURCE_KINDS)[number]['key'];
export type SourceChoice = {
  key: SourceChoiceKey;
  label: string;
  icon: IconDrawing;
  isDisabled: boolean;
  onSelect: () => void;
};

/** A kind that cannot be added is dimmed, unless it is `unlisted`. */
export const listSourceChoices = (
  adders: Partial<Record<SourceChoiceKey, () => void>>,
  unlisted: readonly SourceChoiceKey[] = [],
): SourceChoice[] =>
  SOURCE_KINDS.filter(({ key }) => !unlisted.includes(key)).map((kind) => ({
    ...kind,
    isDisabled: !adders[kind.key],
    // The function is looked up when the choice is selected. For a kind without one, selecting
    // does nothing.
    onSelect: () => adders[kind.key]?.(),
  }));
