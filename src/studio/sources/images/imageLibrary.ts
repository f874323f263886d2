import type { VarNeloBridge } from '../../../../bridge/mainWindow';
import { loadableAddress, localMediaUrl } from '../../../config/localMedia';
import { createStore, patch, type Store } from '../../../store';
import type { ImageLayer, Size } from '../../composition';
import type { Notices, StudioState } from '../../runtime';
import type { OpenSourceDialog } from '../openDialog';
import type { ImageItem, SavedImage } from './libraryItems';

export type ImageOperations = {
  updateImageLayer: (id: string, change: Partial<ImageLayer>) => void;
  addImageLayer: (url: string, name: string, extra: Partial<ImageLayer>) => void;
  toggleImageLayer: (id: string) => void;
  toggleImageLayerVisibility: (id: string) => void;
  removeImageLayer: (id: string) => void;
};

type Assets = VarNeloBridge['assets'];

type Given = {
  store: Store<StudioState>;
  dialog: Store<OpenSourceDialog>;
  assets: Assets;
  layers: ImageOperations;
  /** Gives nothing for a picture that cannot be read. */
  measure?: (picture: string) => Promise<Size | undefined>;
  isMoving?: (picture: string) => Promise<boolean>;
  notices: Pick<Notices, 'showNoticeModal'>;
};

const sizeOf = (picture: string): Promise<Size | undefined> => {
  const image = new Image();
  image.src = loadableAddress(picture);
  return image.decode().then(
    () => ({ width: image.naturalWidth, height: image.naturalHeight }),
    () => undefined,
  );
};

/** Whether the picture has several frames. The browser calls every GIF "animated". */
const moves = async (picture: string): Promise<boolean> => {
  const { body, headers } = await fetch(loadableAddress(picture));
  if (!body) return false;
  const decoder = new ImageDecoder({ data: body, type: headers.get('content-type') ?? '' });
  await decoder.completed;
  const frames = decoder.tracks.selectedTrack?.frameCount ?? 0;
  decoder.close();
  return frames > 1;
};

const listSavedImages = async (assets: Assets): Promise<SavedImage[]> => {
  const listed = await assets?.listImages?.();
  if (!listed?.ok) return [];
  return listed.images.map(({ name, filePath, bytes }) => ({
    name,
    filePath,
    bytes,
    picture: localMediaUrl(filePath),
  }));
};

/** A copy in the library has hyphens in place of spaces and of other characters. */
const isNamedAlike = (one: string, other: string): boolean => {
  const [letters, others] = [one, other].map((name) => name.replace(/[^\p{L}\p{M}\p{N}]/gu, ''));
  return letters === others;
};

/** The image library of this computer: lists, imports and deletes pictures, and puts them on the canvas. */
export const createImageLibrary = ({ store, dialog, assets, layers, notices, ...given }: Given) => {
  const { measure = sizeOf, isMoving = moves } = given;
  const library = createStore({ saved: [] as SavedImage[], isLoading: false });
  const isOpen = () => dialog.getState()?.kind === 'image';
  const close = () => {
    if (isOpen()) dialog.update(() => null);
  };

  /** The list is read again each time the dialog opens. */
  let latest = 0;
  const reload = async () => {
    const reading = ++latest;
    if (!isOpen()) return patch(library, { saved: [], isLoading: false });
    patch(library, { isLoading: true });
    const saved = await listSavedImages(assets).catch(() => []);
    if (reading === latest) patch(library, { saved, isLoading: false });
  };

  /** The layer that the dialog was opened for. */
  const waitingLayer = () => {
    const open = dialog.getState();
    const layerId = open && 'layerId' in open ? open.layerId : '';
    return store.getState().imageLayers.find(({ id }) => id === layerId);
  };
  /** Adds the picture as a new layer, or to the layer that waits for one. */
  const place = (url: string, name: string, assetPath: string | undefined) => {
    const waiting = waitingLayer();
    if (waiting) {
      const shown = library.getState().saved.find(({ picture }) => picture === waiting.url);
      layers.updateImageLayer(waiting.id, {
        url,
        assetPath,
        ...(shown && isNamedAlike(shown.name, waiting.name) && { name }),
      });
    } else layers.addImageLayer(url, name, { assetPath });
    close();
  };

  const importImageLayer = async () => {
    const chosen = await assets?.chooseImage?.();
    if (!chosen?.ok) {
      if (chosen?.message && !chosen.canceled)
        notices.showNoticeModal({ title: 'Image could not be added', text: chosen.message, isVerbatim: true });
      return;
    }
    const refused = [...chosen.refused];
    /** The first that can be read is on the canvas, and the others are in the library. */
    let placed: string | undefined;
    for (const { fileName, filePath } of chosen.images) {
      const picture = localMediaUrl(filePath);
      // The host only checks the name of the file. An unreadable picture would become an invisible layer.
      if (!(await measure(picture))) {
        await assets?.deleteImage?.({ filePath });
        refused.push(`${fileName} could not be read as an image.`);
      } else if (!placed) {
        place(picture, fileName, filePath);
        placed = picture;
      }
    }
    if (refused.length > 0)
      notices.showNoticeModal({
        title: placed ? 'Some images could not be added' : 'Image could not be added',
        text: refused.join('\n'),
        isVerbatim: true,
      });
    if (placed && (await isMoving(placed).catch(() => false)))
      notices.showNoticeModal({
        title: 'This picture will not move',
        text: 'Viewers see only its first frame. To show it moving, convert it to MP4 and add it as a video.',
      });
  };

  /** The picture stays where it stands among the other layers, as with its eye button. */
  const show = ({ id, enabled, visible }: ImageLayer) => {
    if (enabled === false) layers.toggleImageLayer(id);
    else if (visible === false) layers.toggleImageLayerVisibility(id);
  };

  const pickImage = async ({ layerId, picture, name, filePath }: ImageItem) => {
    const layer = store.getState().imageLayers.find(({ id }) => id === layerId);
    if (!layer || waitingLayer()) return place(picture, name, filePath);
    show(layer);
    close();
  };

  const deleteImage = async ({ layerId, filePath }: ImageItem) => {
    if (layerId) layers.removeImageLayer(layerId);
    if (!filePath) return;
    const answer = await assets?.deleteImage?.({ filePath });
    if (answer && !answer.ok)
      notices.showNoticeModal({
        title: 'Image could not be deleted',
        text: answer.message || 'The image could not be removed from the Studio library.',
      });
    await reload();
  };

  return { library, actions: { importImageLayer, pickImage, deleteImage }, dispose: dialog.subscribe(reload) };
};
