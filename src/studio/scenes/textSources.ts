import type { Store } from '../../store';
import {
  defaultTextBox,
  defaultTextStyle,
  designFrameFor,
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

const newTextId = (): string => `text-${Date.now().toString(36)}-${Math.random().toString(36).slice(2, 7)}`;

type TextInput = { name?: string; content?: string; style?: Partial<TextStyle> };
type NewText = TextInput & Pick<TextSource, 'visible'>;

const newTextSource = (
  state: StudioState,
  id: string,
  { name, content, style, visible = true }: NewText,
): TextSource => {
  const frame = designFrameFor(state.orientation);
  return {
    id,
    name: name?.trim() || nextTextSourceName(state.textSources.map((text) => text.name)),
    content: normalizeTextContent(content),
    style: normalizeTextStyle({ ...defaultTextStyle(), ...style }),
    ...defaultTextBox(frame.width, frame.height),
    rotation: 0,
    visible,
    enabled: true,
  };
};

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
