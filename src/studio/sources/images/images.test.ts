/*
 * Tests the image library on a canvas store with invented host answers. libraryWith wires up the
 * library, opens its dialog and offers the layer operations, the library actions and the combined
 * item list. The cases follow a picture through import, pick, replacement and deletion, and look
 * at the resulting layers, the notice and the dialog. Listing is asynchronous, so tests that need
 * saved files wait until the items have arrived.
 */
import { expect, test, vi } from 'vitest';
import type { VarNeloBridge } from '../../../../bridge/mainWindow';
import { localMediaUrl } from '../../../config/localMedia';
import { createStore } from '../../../store';
import { orderedLayerIds } from '../../composition';
import { createNotices } from '../../runtime';
import { canvasWith } from '../canvas.fixture';
import type { OpenSourceDialog } from '../openDialog';
import { createImageLibrary } from './imageLibrary';
import { formatImageBytes, type ImageItem, listImageItems } from './libraryItems';

type Assets = NonNullable<VarNeloBridge['assets']>;

const libraryWith = (assets: Assets = {}) => {
  const { store, actions: layers } = canvasWith();
  const dialog = createStore<OpenSourceDialog>(null);
  // Stands in for decoding a picture: '/broken' is the one path that cannot be read.
  const measure = async (picture: string) =>
    picture === localMediaUrl('/broken') ? undefined : { width: 1000, height: 1400 };
  const { library, actions } = createImageLibrary({
    store,
    dialog,
    assets,
    layers,
    measure,
    isMoving: async (picture) => picture === localMediaUrl('/moving.gif'),
    notices: createNotices(store),
  });
  // The library reloads when the dialog store changes, so opening it after the library exists is
  // what starts the listing.
  dialog.update(() => ({ kind: 'image' }));
  const items = () => listImageItems(store.getState().imageLayers, library.getState().saved);
  return { ...layers, ...actions, store, dialog, library, items };
};
/**
 * The file name is the path without its first character, so '/good' becomes a layer called 'good'.
 */
const chosen = (paths: string[], refused: string[] = []) => ({
  ok: true as const,
  images: paths.map((filePath) => ({ fileName: filePath.slice(1), filePath })),
  refused,
});
const filesOf = (...paths: string[]): Assets => ({
  listImages: async () => ({
    ok: true,
    images: paths.map((filePath) => ({ name: filePath, filePath, bytes: 1, createdAt: '' })),
  }),
});

// Small sizes do not read as 0 KB: 10 bytes give 1 KB. 1536 bytes are 1.5 KB and round up to 2,
// while megabytes keep a decimal.
test.each([
  [0, 'Saved image'],
  [Number.NaN, 'Saved image'],
  [10, '1 KB'],
  [1536, '2 KB'],
  [1_572_864, '1.5 MB'],
])('%d bytes read "%s"', (bytes, text) => expect(formatImageBytes(bytes)).toBe(text));

// Of several good files the first becomes a layer and the others stay in the library. An
// unreadable file is deleted again, and its message follows those that the host refused. A
// canceled choice tells nothing, even if it has a message.
test.each([
  { answer: chosen(['/good', '/better']), added: ['good'], told: undefined, deleted: [] },
  { answer: chosen(['/moving.gif']), added: ['moving.gif'], told: expect.stringContaining('to MP4'), deleted: [] },
  {
    answer: { ok: false as const, canceled: true as const, message: 'Closed' },
    added: [],
    told: undefined,
    deleted: [],
  },
  { answer: { ok: false as const, message: 'Too large' }, added: [], told: 'Too large', deleted: [] },
  {
    answer: chosen(['/broken']),
    added: [],
    told: 'broken could not be read as an image.',
    deleted: ['/broken'],
  },
  {
    answer: chosen(['/broken', '/good'], ['huge.png: Too large']),
    added: ['good'],
    told: 'huge.png: Too large\nbroken could not be read as an image.',
    deleted: ['/broken'],
  },
])('an import that is answered with $answer', async ({ answer, ...expected }) => {
  const deleted: string[] = [];
  const { store, dialog, importImageLayer } = libraryWith({
    chooseImage: async () => answer,
    // push returns the new length, so this records the path and answers ok in one expression.
    deleteImage: async ({ filePath }) => ({ ok: deleted.push(filePath) > 0 }) as { ok: true },
  });
  await importImageLayer();
  const { imageLayers, noticeModal } = store.getState();
  expect({ added: imageLayers.map(({ name }) => name), told: noticeModal?.text, deleted }).toEqual(expected);
  // The dialog closes only when a picture was placed; after a failed or canceled import it stays
  // open.
  expect(dialog.getState() === null).toBe(expected.added.length === 1);
});

test.each([{ enabled: false, visible: false }, { visible: false }, {}])(
  'a pick shows a layer with %j where it stands',
  (flags) => {
    const studio = libraryWith();
    studio.addImageLayer('data:a', 'Picked', flags);
    // A second layer gives the order a meaning: the picked picture must still come first and not
    // be moved or added anew.
    studio.addTextSource();
    // Needs no await, because picking an existing layer runs to its end without waiting for
    // anything.
    studio.pickImage(studio.items()[0] as ImageItem);
    const state = studio.store.getState();
    expect(state.imageLayers).toMatchObject([{ enabled: true, visible: true, id: orderedLayerIds(state)[0] }]);
  },
);

test.each([
  ['Lot 1 (front).jpg', '/b'],
  ['Sponsor', 'Sponsor'],
])('a layer called %s is called %s when its picture is replaced', async (before, after) => {
  // Without signs and spaces, this and 'Lot 1 (front).jpg' both become 'Lot1frontjpg', so the
  // layer still has the name of its file and takes the new one. 'Sponsor' differs, so it counts as
  // the operator's own name and is kept.
  const copy = 'Lot-1-front-.jpg';
  const { store, dialog, items, pickImage, addImageLayer } = libraryWith(filesOf(copy, '/b'));
  addImageLayer(localMediaUrl(copy), before, { assetPath: copy });
  await vi.waitFor(() => expect(items()).toHaveLength(3));
  // The layerId makes this layer wait for a picture, so the pick replaces its picture and adds no
  // second layer.
  dialog.update(() => ({ kind: 'image', layerId: store.getState().imageLayers[0]?.id }));
  await pickImage(items()[2] as ImageItem);
  expect(store.getState().imageLayers).toMatchObject([{ name: after, url: localMediaUrl('/b') }]);
});

test('the library is listed for as long as its dialog is open', async () => {
  const { items, dialog, library } = libraryWith(filesOf('/a', '/b'));
  await vi.waitFor(() => expect(items().map(({ name }) => name)).toEqual(['/a', '/b']));
  // Starts another reading that is overtaken by the closing below. Its late result must be
  // dropped, or the closed library would fill up again.
  dialog.update(() => ({ kind: 'image' }));
  dialog.update(() => null);
  // Lets the pending reading finish first, so that the check would notice a late result.
  await new Promise((settled) => setTimeout(settled));
  expect(library.getState()).toEqual({ saved: [], isLoading: false });
});

test('a layer is deleted with its own copy of a file', async () => {
  const studio = libraryWith({
    ...filesOf('/a', '/b'),
    // Refuses and returns the path as its message, so the notice text shows which file was to be
    // deleted.
    deleteImage: async ({ filePath }) => ({ ok: false, message: filePath }),
  });
  studio.addImageLayer(localMediaUrl('/b'), 'Logo', { assetPath: '/b' });
  // The layer and the two saved files make three items, since the file of the layer is listed as
  // well.
  await vi.waitFor(() => expect(studio.items()).toHaveLength(3));
  await studio.deleteImage(studio.items()[0] as ImageItem);
  // The layer is removed before the host is asked, so it is gone even though the file could not be
  // deleted.
  expect(studio.store.getState()).toMatchObject({
    imageLayers: [],
    noticeModal: { title: 'Image could not be deleted', text: '/b' },
  });
});
