import type { Store } from '../../../store';
import {
  COMPOSITION_FIELDS,
  type Composition,
  type MediaMetadata,
  type MediaPlaybackSettings,
  type MediaSource,
  normalizeMediaMetadata,
  normalizeMediaPlaybackSettings,
} from '../../composition';
import type { Program } from '../../program';
import { isCanvasOnVero, type StudioState } from '../../runtime';
import {
  type Canvas,
  type CanvasChange,
  changeEveryCanvas,
  changeLayer,
  createAutomaticChanges,
  findLayer,
  renamed,
  waitingScenes,
} from '../../scenes';
import { MEDIA_CHANNEL, restingChannelsOf } from '../../sound';
import { isLooping } from '../transport/playback';
import { newMediaId } from './clipRecords';

type Given = {
  store: Store<StudioState>;
  program: Pick<Program, 'onAir' | 'change'>;
  changeHistory: Canvas['changeHistory'];
};
type Scene = StudioState['scenes'][number];
type ClipFile = { filePath: string; metadata: MediaMetadata };

/** What was trimmed off a file means nothing for one of another length. */
const withFile = (clip: MediaSource, file: ClipFile, isWhole: boolean): MediaSource => ({
  ...clip,
  ...file,
  missing: false,
  error: undefined,
  positionSec: 0,
  ...(isWhole && { settings: { ...normalizeMediaPlaybackSettings(clip.settings), startSec: 0, endSec: 0 } }),
});

/** A clip whose file was lost, with the one that takes its place. */
export const withFoundFile = (clip: MediaSource, file: ClipFile): MediaSource =>
  withFile(clip, file, normalizeMediaMetadata(clip.metadata).durationSec !== file.metadata.durationSec);

/** The clip's file has been written again. The out point moves with its end: what was cut off stays off. */
export const settingsForNewLength = (
  { settings, metadata }: Pick<MediaSource, 'settings' | 'metadata'>,
  durationSec: number,
): MediaPlaybackSettings => {
  const known = normalizeMediaPlaybackSettings(settings);
  const cutSec = normalizeMediaMetadata(metadata).durationSec - known.endSec;
  const isCut = known.endSec > 0 && cutSec >= 0 && durationSec > 0;
  return isCut ? normalizeMediaPlaybackSettings({ ...known, endSec: durationSec - cutSec }) : known;
};

const CANVAS_FIELDS = [...COMPOSITION_FIELDS, 'aspectLayouts', 'stagePlan'] as const;
const canvasOf = (state: StudioState) =>
  Object.fromEntries(CANVAS_FIELDS.map((field) => [field, state[field]])) as Pick<
    StudioState,
    (typeof CANVAS_FIELDS)[number]
  >;

/** The channel of the new clip begins with the fader, the mute and the sends of the old one. */
const withChannelOf = (state: StudioState, id: string, nextId: string): StudioState => {
  const name = `${MEDIA_CHANNEL}${id}`;
  const channel = state.channels[name] ?? state.restingChannels[name];
  const resting = channel && restingChannelsOf({ [`${MEDIA_CHANNEL}${nextId}`]: channel });
  return { ...state, restingChannels: { ...state.restingChannels, ...resting } };
};

/** Gives clips another file. */
export const createFileChange = ({ store, program, changeHistory }: Given) => ({
  /** The file was lost: every scene gets the one that takes its place. */
  relink: ({ id }: MediaSource, file: ClipFile): void => {
    const relinked: CanvasChange = (canvas) =>
      changeLayer(canvas, 'mediaSources', id, (clip) => withFoundFile(clip, file));
    program.change(relinked);
    createAutomaticChanges({ store, changeHistory }).everywhere(relinked);
  },
  /**
   * Puts another film into the scene in front, or another sound or loop into every scene. Vero keeps the old one until
   * the next TAKE, so the new one gets another id. Undo brings the old file back. A film that has hidden itself at its
   * end is visible on Preview again: the next goal must come with the next TAKE. One that is played by hand waits for
   * Play.
   */
  replace: ({ id, kind, settings }: MediaSource, file: ClipFile, onNewId: (id: string) => void) => {
    const playback = normalizeMediaPlaybackSettings(settings);
    const isEverywhere = kind === 'audio' || isLooping(playback);
    const beginsByItself = !isEverywhere && playback.autoPlay !== 'off';
    const shown =
      beginsByItself && playback.onEnd === 'hide' && !isCanvasOnVero(store.getState())
        ? { visible: true, isOver: false }
        : {};
    const isOnVero = findLayer(program.onAir.getState().composition, 'mediaSources', id) !== undefined;
    const otherId = newMediaId();
    const names = new Map([
      [id, otherId],
      [`${MEDIA_CHANNEL}${id}`, `${MEDIA_CHANNEL}${otherId}`],
    ]);
    const hasClip = (canvas: Composition) => findLayer(canvas, 'mediaSources', id) !== undefined;
    const replaced: CanvasChange = (canvas) =>
      changeLayer(canvas, 'mediaSources', id, (old) => ({ ...withFile(old, file, true), ...shown }));

    if (isOnVero && store.getState().studioScreenMode !== 'single') {
      const withOtherId: CanvasChange = (canvas) =>
        hasClip(canvas) ? (renamed(canvas, names) as typeof canvas) : canvas;
      const inScene = (scene: Scene): Scene =>
        hasClip(scene.composition)
          ? { ...(renamed(scene, names) as Scene), composition: withOtherId(replaced(scene.composition)) }
          : scene;
      onNewId(otherId);
      changeHistory(withOtherId);
      return store.update((state) => ({
        ...withChannelOf(state, id, otherId),
        ...withOtherId(replaced(canvasOf(state))),
        ...(isEverywhere && { scenes: state.scenes.map(inScene) }),
      }));
    }

    if (isEverywhere) return store.update((state) => changeEveryCanvas(state, replaced));
    // The old film stays in the other scenes, as a clip of its own.
    store.update((state) => {
      const others = waitingScenes(state).filter(({ composition }) => hasClip(composition));
      return {
        ...replaced(withChannelOf(state, id, otherId)),
        scenes: state.scenes.map((scene) => (others.includes(scene) ? (renamed(scene, names) as Scene) : scene)),
      };
    });
  },
});
