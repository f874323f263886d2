/*
 * Tests the logic behind the rows of the sources panel without rendering it: what a row says and
 * offers, its tally, selecting several, and deleting. Most tests build a canvas from a fixture,
 * turn its state into row models and call the actions on these, then look at the store or at a
 * list of recorded calls. Actions that a test does not need are left out by a cast, so a row that
 * starts to call another one fails here.
 */
import { expect, test } from 'vitest';
import { patch } from '../../../store';
import { type EncoderRecord, type RelayRecord, shareRelayId } from '../../remote';
import { canvasWith } from '../canvas.fixture';
import { removalOf, removalQuestion, removeSources } from './removal';
import { toggledInSelection } from './rowSelection';
import { tallyOfRow } from './rowTally';
import { listDoorRows, listSourceRows, type RowActions } from './sourceRows';

/**
 * `x` is not a whole number on purpose of the copy test: a copied picture keeps 10.4, while a
 * copied text ends on a whole number.
 */
const box = { x: 10.4, y: 20, w: 300, h: 200, rotation: 15 };
/**
 * Has just the one method and field needed to tell a running track from one that has ended.
 */
const streamIn = (readyState: string) => ({ getVideoTracks: () => [{ readyState }] }) as unknown as MediaStream;
const rowsOf = ({ store, actions }: ReturnType<typeof canvasWith>) =>
  listSourceRows(store.getState(), { canvas: actions } as unknown as RowActions);

// The last case has a live track but a camera that is switched off, so the track alone is not
// enough.
test.each([
  { enabled: true, stream: streamIn('live'), detail: 'Camera' },
  { enabled: true, stream: streamIn('ended'), detail: 'Camera · reconnect required' },
  { enabled: true, stream: null, detail: 'Camera · reconnect required' },
  { enabled: false, stream: streamIn('live'), detail: 'Camera · reconnect required' },
])('a camera needs a running track to count as connected: $detail', ({ enabled, stream, detail }) => {
  const camera = { ...box, id: 'c', name: 'Table', deviceId: 'd', visible: true, enabled };
  const [row] = rowsOf(canvasWith({ cameraSources: [camera] }, stream));
  const isConnected = detail === 'Camera';
  // For a camera that is away, the eye does not hide anything: `toggle` is the very same function
  // as `reconnect`. The row also counts as not visible, although the layer itself has `visible:
  // true`.
  expect([row?.detail, row?.isVisible, row?.toggle === row?.reconnect]).toEqual([detail, isConnected, !isConnected]);
});

test('a camera that is away is hidden from its menu, so that it does not appear when it is back', () => {
  const camera = { ...box, id: 'c', name: 'Table', deviceId: 'd', visible: true, enabled: false };
  const studio = canvasWith({ cameraSources: [camera] });
  const [row] = rowsOf(studio);
  // Menu entries can also be plain strings or notes without a label, so both checks are needed
  // before `label` can be read.
  const hide = row?.entries?.find((entry) => typeof entry === 'object' && 'label' in entry && entry.label === 'Hide');
  (hide as { onSelect: () => void }).onSelect();
  // The eye still offers to reconnect, while the entry has changed the stored `visible` from true
  // to false.
  expect([row?.eyeLabel, studio.store.getState().cameraSources[0]?.visible]).toEqual(['Reconnect Table', false]);
});

test.each([
  [true, 'RTMP input'],
  [false, 'RTMP input · Input offline'],
])('the row of an encoder that sends: %s reads "%s"', (inputReady, detail) => {
  const { store, actions } = canvasWith({ remoteSources: [{ ...box, id: 'r', name: 'OBS', relayId: 'e' }] });
  // `status` and `inputStatus` are "offline" in both cases, which shows that `inputReady` alone
  // decides what the row says.
  const encoder: EncoderRecord = {
    id: 'e',
    name: 'OBS',
    sourceType: 'external-rtmp',
    status: 'offline',
    stage: 'preview',
    activated: true,
    inputReady,
    inputStatus: 'offline',
  };
  const [row] = listSourceRows(store.getState(), { canvas: actions } as unknown as RowActions, [encoder]);
  expect([row?.detail, row?.problem !== undefined]).toEqual([detail, !inputReady]);
});

test('a copy of a text lies beside it; a copy of a picture keeps its crop and its file', () => {
  const crop = { x: 0.1, y: 0, w: 0.5, h: 1 };
  const canvas = canvasWith();
  canvas.actions.addImageLayer('data:a', 'Logo', { ...box, crop, assetPath: '/a' });
  canvas.actions.updateTextSourceBox(canvas.actions.addTextSource({ content: 'Words', style: { italic: true } }), box);
  // `rowsOf` gives a fixed list from before the loop, so the copies are not copied in turn.
  for (const row of rowsOf(canvas)) row.duplicate?.();

  const { imageLayers, textSources } = canvas.store.getState();
  expect(imageLayers[1]).toMatchObject({ ...box, crop, assetPath: '/a' });
  // The text moves by 24 each way: 10.4 becomes 34.4 and ends as 34, and 20 becomes 44. The copied
  // picture above lies exactly on its original.
  expect(textSources[1]).toMatchObject({ ...box, x: 34, y: 44, content: 'Words', style: { italic: true } });
  // Rows run from front to back. The text is copied first and the picture after it, each to the
  // front, so "Logo copy" ends up above "Text 1 copy".
  expect(rowsOf(canvas).map(({ name }) => name)).toEqual(['Logo copy', 'Text 1 copy', 'Text 1', 'Logo']);
});

// In the first case the layer is hidden on Preview but still on air, so "air" wins. When not live,
// a layer on Vero lights nothing, even if it is visible on Preview.
test.each([
  { onVero: true, isVisible: false, isLive: true, tally: 'air' },
  { onVero: true, isVisible: true, isLive: false, tally: undefined },
  { onVero: false, isVisible: true, isLive: true, tally: 'next' },
  { onVero: false, isVisible: false, isLive: true, tally: undefined },
  { onVero: true, offStage: true, isVisible: true, isLive: true, tally: undefined },
  // The next picture, in a copied scene.
  { onVero: true, shows: 'b', isVisible: true, isLive: true, tally: 'next' },
])(
  'on Vero: $onVero, on Preview: $isVisible, live: $isLive lights $tally',
  ({ onVero, offStage = false, shows = 'a', isVisible, isLive, tally }) => {
    // The layer on Vero shows "a". A row with the same id that shows "b" is therefore not what
    // viewers see, and counts as the next picture.
    const vero = canvasWith({ imageLayers: [{ ...box, id: 'i', name: 'Logo', url: 'a', visible: onVero, offStage }] });
    expect(tallyOfRow({ id: 'i', shows, isVisible }, { vero: vero.store.getState(), isLive })).toBe(tally);
  },
);

// The first click adds c to the current a. The second takes the current c away, so a becomes
// current again. The third clicks the last one selected, which stays current while `several` is
// emptied. In the fourth, "overlay" and "gone" are not among the listed rows, so neither is
// carried over.
test.each([
  { current: 'a', several: [], clicked: 'c', after: { current: 'c', several: ['a', 'c'] } },
  { current: 'c', several: ['a', 'c'], clicked: 'c', after: { current: 'a', several: ['a'] } },
  { current: 'a', several: ['a'], clicked: 'a', after: { current: 'a', several: [] } },
  { current: 'overlay', several: ['gone'], clicked: 'b', after: { current: 'b', several: ['b'] } },
])('Ctrl+click on $clicked with $current and $several selected', ({ clicked, after, ...before }) =>
  expect(toggledInSelection(before, clicked, ['a', 'b', 'c'])).toEqual(after),
);

// The text depends on how many were asked for, the title on how many failed: a single source shows
// its own error, while one failure out of two gives the name but keeps the singular title.
test.each([
  { names: ['bad'], title: 'Unable to delete source', text: 'Refused' },
  { names: ['bad', 'good'], title: 'Unable to delete source', text: 'Could not delete bad.' },
  { names: ['bad', 'good', 'worse'], title: 'Unable to delete some sources', text: 'Could not delete bad, worse.' },
])('deleting $names goes on after a failure and tells it once', async ({ names, title, text }) => {
  const tried: string[] = [];
  const remove = async (name: string) => {
    tried.push(name);
    if (name !== 'good') throw new Error('Refused');
  };
  const notice = await removeSources(names.map((name) => ({ name, remove: () => remove(name) })));
  // `tried` equals `names`, so the sources after a failed one were still attempted, in the given
  // order.
  expect([notice, tried]).toEqual([{ title, text, acceptText: 'Close' }, names]);
});

test('the row of a speaker who has left differs from that of one who is here, perhaps under another name', () => {
  const layer = { ...box, visible: false };
  const canvas = canvasWith({
    remoteSources: [
      { ...layer, id: 'ana', name: 'Ana', relayId: 'a', mediaOwnerId: 'ana' },
      { ...layer, id: 'ben', name: 'Ben', relayId: 'b', mediaOwnerId: 'ben' },
      { ...layer, id: 'screen', name: 'Slides', relayId: shareRelayId('b'), mediaOwnerId: 'screen' },
    ],
  });
  // The relay's name differs from the layer's "Ben", and the row is expected to show the relay's
  // "Ben Ode". No relay is given for Ana, which makes her the one who is not here.
  const here = { id: 'b', contributionId: 'b', name: 'Ben Ode', admissionStatus: 'approved' } as RelayRecord;
  // The relay of a shared screen has a name of its own, yet the row is expected to keep the
  // layer's name, "Slides".
  const screen = { id: shareRelayId('b'), name: 'Ben Ode - screen', admissionStatus: 'approved' } as RelayRecord;
  const rows = listSourceRows(canvas.store.getState(), {} as RowActions, [here, screen]);
  expect(Object.fromEntries(rows.map(({ name, detail }) => [name, detail]))).toEqual({
    Ana: 'Remote contribution · not here',
    'Ben Ode': 'Remote contribution',
    Slides: 'Remote contribution',
  });
});

// Ana has two hidden layers and the other person none, so the number of rows cannot come from the
// layers.
test('who waits at the door has one row, also with hidden layers from before, and its eye lets them in', () => {
  const { store } = canvasWith({
    remoteSources: ['ana', 'copy'].map((id) => ({ ...box, id, name: 'Ana', relayId: 'a', visible: false })),
    relays: ['a', 'b'].map((id) => ({ id, contributionId: id, name: id, admissionStatus: 'pending' }) as RelayRecord),
  });
  const asked: unknown[] = [];
  // The push happens as soon as the function is called, before its promise settles, so the test
  // can look at `asked` without waiting.
  const setGuestAdmission = async (...given: unknown[]) => void asked.push(given);
  const rows = listDoorRows(store.getState(), { guests: { setGuestAdmission } } as unknown as RowActions);
  const layers = listSourceRows(store.getState(), {} as RowActions, store.getState().relays);
  // Her layers are still listed, but marked as being at the door; the panel uses that mark to
  // leave them out.
  expect([rows.map(({ name }) => name), layers.map(({ isAtDoor }) => isAtDoor)]).toEqual([
    ['a', 'b'],
    [true, true],
  ]);
  rows[1]?.toggle();
  expect(asked).toEqual([['b', 'approved']]);
});

test('both layers of a guest are deleted together: the question says that she leaves, and the second one removes her', async () => {
  const layer = { ...box, name: 'Ana', relayId: 'a', mediaOwnerId: 'ana' };
  const canvas = canvasWith({
    remoteSources: [
      { ...layer, id: 'ana' },
      { ...layer, id: 'copy', name: 'Ana copy' },
    ],
  });
  const done: string[] = [];
  const guests = {
    removeRemoteSource: (id: string) => {
      done.push(`delete ${id}`);
      // The layer really leaves the store, as the next deletion looks there to see whether the
      // guest has any layer left.
      patch(canvas.store, { remoteSources: canvas.store.getState().remoteSources.filter((one) => one.id !== id) });
    },
    revokeRemoteCameraSlot: (id: string) => done.push(`remove guest ${id}`),
  };
  // Reads the store at each call. A list taken once would still hold both layers at the second
  // deletion, and the guest would not be removed.
  const guestLayers = () => canvas.store.getState().remoteSources;
  const rows = listSourceRows(canvas.store.getState(), { guests, guestLayers } as unknown as RowActions);
  const [one] = rows;
  // One of two layers is chosen, so the other keeps her in the show and the question must not say
  // that she leaves.
  expect(removalQuestion(removalOf(one ? [one] : [], rows)).text).not.toContain('from the show');
  const both = removalOf(rows, rows);
  expect(removalQuestion(both).text).toContain('This removes Ana from the show.');
  expect(await removeSources(both)).toBeUndefined();
  // The copy lies in front, so it goes first as a plain layer. By then "ana" is the last layer of
  // relay "a", and the guest is removed instead of the layer.
  expect(done).toEqual(['delete copy', 'remove guest a']);
});
