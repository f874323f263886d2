import { fieldsOf, isRecord } from '../../../bridge/reading';
import { cloneComposition } from '../composition';
import { entriesLike, type StudioState, textsOf } from '../runtime';
import { restoreAspectLayouts, restoreScenes, serializeCanvas } from '../scenes';
import { restoreChannels } from '../sound';
import { storeLayout } from './layoutStorage';
import { workspaceStorageKey } from './savedWorkspace';
import { reportLayoutSaveWarning } from './workspaceSaving';

type Orientation = StudioState['orientation'];
type StageWorkspace = Pick<StudioState, 'aspectLayouts' | 'sourceOrder' | 'sourceCustomNames'> & {
  orientation: Orientation;
};

/** The canvas of a webinar, which waits while the Studio's own is shown. */
export type WebinarStage = Pick<StudioState, 'channels' | 'veroSyncTransition'> & {
  preview: StudioState['scenes'][number]['composition'];
  workspace?: StageWorkspace;
};

/** Beside the workspace of the same account. */
const webinarStageKey = (user: StudioState['user']): string => {
  const key = workspaceStorageKey(user);
  return key && `${key}:varbinar`;
};

export const saveWebinarStage = (
  storage: Storage,
  { preview, ...stage }: WebinarStage,
  user: StudioState['user'],
): void => {
  const key = webinarStageKey(user);
  if (!key) return;
  // Guests come back by their invitation.
  const composition = serializeCanvas({ ...preview, remoteSources: [] });
  const { ok, error } = storeLayout(storage, key, { composition, ...stage });
  if (!ok) reportLayoutSaveWarning(`[persistence] the VarBinar stage could not be saved: ${error}`);
};

const restoreStageWorkspace = (saved: unknown): StageWorkspace | undefined => {
  const { orientation, aspectLayouts, sourceOrder, sourceCustomNames } = fieldsOf(saved);
  if (orientation !== 'landscape' && orientation !== 'portrait') return undefined;
  return {
    orientation,
    aspectLayouts: restoreAspectLayouts(aspectLayouts),
    sourceOrder: textsOf(sourceOrder),
    sourceCustomNames: entriesLike('', sourceCustomNames),
  };
};

export const loadWebinarStage = (storage: Storage, user: StudioState['user']): WebinarStage | undefined => {
  const key = webinarStageKey(user);
  const text = key && storage.getItem(key);
  if (!text) return undefined;
  try {
    const saved = fieldsOf(JSON.parse(text));
    if (!isRecord(saved.composition)) return undefined;
    const workspace = restoreStageWorkspace(saved.workspace);
    const [scene] = restoreScenes([{ id: 'varbinar', composition: saved.composition }], {});
    return (
      scene && {
        preview: { ...cloneComposition(scene.composition), remoteSources: [] },
        channels: restoreChannels(saved.channels),
        veroSyncTransition: saved.veroSyncTransition === 'fade' ? 'fade' : 'cut',
        ...(workspace && { workspace }),
      }
    );
  } catch {
    return undefined;
  }
};
