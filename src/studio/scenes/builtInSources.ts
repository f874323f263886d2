import type { Store } from '../../store';
import { type Composition, type DrawnOverlayKey, isBuiltInShown, type SourceFlags } from '../composition';
import type { StudioState } from '../runtime';
import { canvasesOf, changeEveryCanvas } from './everyCanvas';

const withFlags = <Canvas extends Composition>(
  canvas: Canvas,
  key: DrawnOverlayKey,
  flags: Partial<SourceFlags>,
): Canvas => ({
  ...canvas,
  sources: {
    ...canvas.sources,
    [key]: { enabled: false, visible: true, locked: false, ...canvas.sources[key], ...flags },
  },
});

/** The overlays that Studio draws itself. */
export const createBuiltInSources = (store: Store<StudioState>) => ({
  toggleSourceVisibility: (key: DrawnOverlayKey) =>
    store.update((state) => withFlags(state, key, { visible: !state.sources[key]?.visible })),
  removeSource: (key: DrawnOverlayKey) =>
    store.update((state) => ({
      ...withFlags(state, key, { enabled: false, visible: false }),
      sourceOrder: state.sourceOrder.filter((other) => other !== key),
    })),
});

/** True if the chat is in the picture of any scene. */
export const isChatInScenes = (state: StudioState): boolean =>
  canvasesOf(state).some((canvas) => isBuiltInShown(canvas, 'chatBox'));

export const withChat = <Canvas extends Composition>(canvas: Canvas): Canvas =>
  withFlags(canvas, 'chatBox', { enabled: true, visible: true });

/** A scene whose operator has closed the chat's eye keeps it closed. */
export const withoutChat = <Canvas extends Composition>(canvas: Canvas): Canvas =>
  isBuiltInShown(canvas, 'chatBox') ? withFlags(canvas, 'chatBox', { enabled: false, visible: false }) : canvas;

/** Shows the chat in all scenes of the production on the canvas. */
export const withChatInScenes = (state: StudioState): StudioState => ({
  ...withChat(changeEveryCanvas(state, (canvas) => (canvas.sources.chatBox?.enabled ? canvas : withChat(canvas)))),
  setAside: state.setAside,
});
