import type { Store } from '../../../store';
import {
  COMPOSITION_FIELDS,
  type MediaMetadata,
  type MediaSource,
  normalizeMediaMetadata,
  normalizeMediaPlaybackSettings,
} from '../../composition';
import type { Program } from '../../program';
import type { StudioState } from '../../runtime';
import { type Canvas, changeLayer, findLayer, renamed } from '../../scenes';
import { MEDIA_CHANNEL, restingChannelsOf } from '../../sound';
import { isLooping } from '../transport/playback';
import { changeClipEverywhere, isInProduction, newMediaId } from './clipRecords';
import type { RunningClips } from './runningClips';

type Given = {
  store: Store<StudioState>;
  program: Pick<Program, 'onAir'>;
  clips: Pick<RunningClips, 'startAfresh' | 'stop'>;
  changeHistory: Canvas['changeHistory'];
};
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
export const createFileChange = ({ store, program, clips, changeHistory }: Given) => ({
  /** The file was lost: every scene gets the one that takes its place. */
  relink: ({ id, metadata }: MediaSource, file: ClipFile): void => {
    const isWhole = normalizeMediaMetadata(metadata).durationSec !== file.metadata.durationSec;
    const relinked = (clip: MediaSource) => withFile(clip, file, isWhole);
    clips.startAfresh(id);
    changeHistory((canvas) => changeLayer(canvas, 'mediaSources', id, relinked));
    store.update((state) => changeClipEverywhere(state, id, relinked));
  },
  /**
   * Puts another film into the scene in front, or another sound or loop into every scene. It gets a new
   * id if the old clip stays somewhere: in another scene, or on Vero until the next TAKE.
   */
  replace: ({ id, kind, settings }: MediaSource, file: ClipFile, onNewId: (id: string) => void): void => {
    const state = store.getState();
    const isEverywhere = kind === 'audio' || isLooping(normalizeMediaPlaybackSettings(settings));
    const isInAnotherScene = !isEverywhere && isInProduction({ ...state, mediaSources: [] }, id);
    const isSetAside = state.setAside !== null && isInProduction(state.setAside, id);
    const onVero = findLayer(program.onAir.getState().composition, 'mediaSources', id);
    const staysOnVero = onVero !== undefined && state.studioScreenMode !== 'single';
    const nextId = isInAnotherScene || isSetAside || staysOnVero ? newMediaId() : id;

    const names = new Map([
      [id, nextId],
      [`${MEDIA_CHANNEL}${id}`, `${MEDIA_CHANNEL}${nextId}`],
    ]);
    const replaced = <Each extends Pick<StudioState, 'mediaSources'>>(canvas: Each): Each => {
      if (!canvas.mediaSources.some((clip) => clip.id === id)) return canvas;
      const mediaSources = canvas.mediaSources.map((clip) => (clip.id === id ? withFile(clip, file, true) : clip));
      return renamed({ ...canvas, mediaSources }, names) as Each;
    };
    const replacedIn = (scene: StudioState['scenes'][number]) => ({
      ...(renamed(scene, names) as typeof scene),
      composition: replaced(scene.composition),
    });

    if (nextId === id) clips.startAfresh(id);
    else {
      if (!staysOnVero) clips.stop(id);
      onNewId(nextId);
    }
    changeHistory(replaced);
    store.update((before) => ({
      ...withChannelOf(before, id, nextId),
      ...replaced(canvasOf(before)),
      ...(isEverywhere && { scenes: before.scenes.map(replacedIn) }),
    }));
  },
});
