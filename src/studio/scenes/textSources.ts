/*
 * Adds, edits and removes the text layers of the studio state. A new text is named, normalized and
 * placed from the state inside the update, then brought to the front. An edit also ends the style
 * preview of that text.
 */
import type { Store } from '../../store';
import {
  type Box,
  defaultTextBox,
  defaultTextStyle,
  designFrameFor,
  intersectBoxes,
  isLayerSeen,
  nextTextSourceName,
  normalizeTextContent,
  normalizeTextStyle,
  TEXT_NAME_MAX_CHARS,
  type TextSource,
  type TextStyle,
} from '../composition';
import type { StudioState } from '../runtime';
import type { CanvasPreviews } from './canvasPreviews';
import { changeLayer, withLayerInFront, withoutLayer } from './layerLists';

/**
 * The random part keeps apart two texts that are added in the same millisecond.
 */
const newTextId = (): string => `text-${Date.now().toString(36)}-${Math.random().toString(36).slice(2, 7)}`;

type TextInput = { name?: string; content?: string; style?: Partial<TextStyle> };
type NewText = TextInput & Pick<TextSource, 'visible'>;

/** The usual place, or above the texts that are seen there: two titles upon each other cannot be read. */
const freeTextBox = ({ orientation, textSources }: StudioState): Box => {
  const frame = designFrameFor(orientation);
  const usual = defaultTextBox(frame.width, frame.height);
  const shown = textSources.filter(isLayerSeen);
  // Climbs by one box height at a time: from y = 500 with a height of 200 it tries 500, 300 and
  // 100. If each is taken, the usual place is used despite the overlap.
  for (let { y } = usual; y >= 0; y -= usual.h) {
    const box = { ...usual, y };
    if (!shown.some((text) => intersectBoxes(text, box))) return box;
  }
  return usual;
};

/**
 * A blank name falls back to the next free one. A partial style is laid over the defaults before
 * it is normalized, so missing members are filled in.
 */
const newTextSource = (
  state: StudioState,
  id: string,
  { name, content, style, visible = true }: NewText,
): TextSource => ({
  id,
  name: name?.trim() || nextTextSourceName(state.textSources.map((text) => text.name)),
  content: normalizeTextContent(content),
  style: normalizeTextStyle({ ...defaultTextStyle(), ...style }),
  ...freeTextBox(state),
  rotation: 0,
  visible,
  enabled: true,
});

type Given = { store: Store<StudioState>; previews: CanvasPreviews; addLog: (line: string) => void };

export const createTextSources = ({ store, previews, addLog }: Given) => ({
  /** Returns the new text's id, so that its editor can open. */
  addTextSource: (input: NewText = {}): string => {
    const id = newTextId();
    store.update((state) => {
      const text = newTextSource(state, id, input);
      return withLayerInFront({ ...state, textSources: [...state.textSources, text] }, id);
    });
    addLog('[text] a text source was added');
    return id;
  },
  // Fields left out keep their value. A blank name also keeps the old one, but empty content is a
  // real change, hence the check against undefined.
  updateTextSource: (id: string, { name, content, style }: TextInput) => {
    store.update((state) =>
      changeLayer(state, 'textSources', id, (text) => ({
        ...text,
        name: name?.trim().slice(0, TEXT_NAME_MAX_CHARS) || text.name,
        content: content === undefined ? text.content : normalizeTextContent(content),
        style: style ? normalizeTextStyle({ ...text.style, ...style }) : text.style,
      })),
    );
    // Ends the preview of a style that a slider has shown.
    previews.end(`text:${id}`);
  },
  removeTextSource: (id: string) => store.update((state) => withoutLayer(state, 'textSources', id)),
});
