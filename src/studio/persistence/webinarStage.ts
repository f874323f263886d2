import { fieldsOf, isRecord } from '../../../bridge/reading';
import { cloneComposition, restoreStagePlan, type UnknownRecord } from '../composition';
import { entriesLike, type StudioState, textsOf } from '../runtime';
import { restoreAspectLayouts, restoreScenes, type SetAside, serializeCanvas } from '../scenes';
import { restoreChannels, withSoloOver } from '../sound';
import { type StoredLayout, storeLayout } from './layoutStorage';
import { webinarStageKey } from './savedWorkspace';

type WebinarStage = Omit<SetAside, 'onAir'>;

/** The webinar's production, whether it is on the canvas or set aside. Undefined until there has been one. */
export const webinarStageOf = (state: StudioState): WebinarStage | undefined =>
  state.system === 'varbinar' ? state : (state.setAside ?? undefined);

export const saveWebinarStage = (
  storage: Storage,
  stage: WebinarStage,
  user: StudioState['user'],
): StoredLayout | undefined => {
  const key = webinarStageKey(user);
  const { activeScene, sourceOrder, sourceCustomNames, aspectLayouts, orientation, stagePlan } = stage;
  const scenes = stage.scenes.map((scene) => ({ ...scene, composition: serializeCanvas(scene.composition) }));
  const saved = {
    // While the webinar is on the canvas, `stage` is the whole state, with tokens and stream keys. Only the composition
    // is saved.
    composition: serializeCanvas(cloneComposition(stage)),
    channels: withSoloOver(stage.channels),
    veroSyncTransition: stage.veroSyncTransition,
    stagePlan,
    workspace: { scenes, activeScene, sourceOrder, sourceCustomNames, aspectLayouts, orientation },
  };
  return key ? storeLayout(storage, key, saved) : undefined;
};

const restoreWorkspace = ({ sourceOrder, sourceCustomNames, aspectLayouts, ...saved }: UnknownRecord) => {
  const scenes = restoreScenes(saved.scenes, {});
  return {
    scenes,
    activeScene: scenes.find(({ id }) => id === saved.activeScene)?.id ?? '',
    sourceOrder: textsOf(sourceOrder),
    sourceCustomNames: entriesLike('', sourceCustomNames),
    aspectLayouts: restoreAspectLayouts(aspectLayouts),
  };
};

/** Returns null when there has been none, and throws when it cannot be read. */
export const loadWebinarStage = (storage: Storage, user: StudioState['user']): SetAside | null => {
  const key = webinarStageKey(user);
  const text = key && storage.getItem(key);
  if (!text) return null;
  const saved = fieldsOf(JSON.parse(text));
  const [canvas] = isRecord(saved.composition)
    ? restoreScenes([{ id: 'varbinar', composition: saved.composition }], {})
    : [];
  return canvas
    ? {
        ...cloneComposition(canvas.composition),
        ...restoreWorkspace(fieldsOf(saved.workspace)),
        channels: restoreChannels(saved.channels),
        stagePlan: restoreStagePlan(saved.stagePlan),
        veroSyncTransition: saved.veroSyncTransition === 'fade' ? 'fade' : 'cut',
        studioScreenMode: 'single',
        veroSync: true,
        onAir: null,
      }
    : null;
};
