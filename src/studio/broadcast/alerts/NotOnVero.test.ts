/*
 * Checks what the operator is told when Preview and Vero differ. `namesForTake` compares the
 * state, which is Preview, with the composition on air and answers for one kind at a time: new
 * sources, new guests, or things that viewers still see. An empty text means that there is nothing
 * to tell. `mayBeHeard` is checked apart, with audio channels. The later tests add a closed
 * session, an operator who has learned TAKE, and a window that was lost.
 */
import { expect, test } from 'vitest';
import {
  cloneComposition,
  defaultTextStyle,
  type MediaSource,
  type RemoteSource,
  type ScreenSource,
} from '../../composition';
import { shareSlotId } from '../../remote';
import type { StudioState } from '../../runtime';
import { createDefaultStudioState } from '../../studioState';
import { mayBeHeard, namesForTake } from './NotOnVero';

/**
 * Everything built on this is visible, so a row that hides something has to say so.
 */
const place = { x: 0, y: 0, w: 960, h: 540, visible: true, enabled: true };

// `more` is laid over a state that is neither on air nor recording, with the scene “break” on both
// sides. The last row changes the scene on Preview only, and then Eva is not offered.
test.each<[when: string, more: Partial<StudioState>, names: string, isRoomClosed?: boolean]>([
  ['on air', { isVero: true }, 'Eva'],
  ['in a recording', { isRecordingLocal: true }, 'Eva'],
  ['in a closed session', { isVero: true }, '', true],
  ['while another scene is prepared', { isVero: true, activeScene: 'chamber' }, ''],
])('a guest is let in %s, and TAKE is offered for “%s”', (_when, more, names, isRoomClosed) => {
  const state = { ...createDefaultStudioState(null), activeScene: 'break', isVero: false };
  const picture = { id: 'picture', name: 'Back at eight', url: 'data:,', ...place };
  const imageLayers = [picture as StudioState['imageLayers'][number]];
  // The composition is copied from the state before Eva joins it, and the picture is on both
  // sides, so she is the only difference.
  const onAir = { sceneId: 'break', composition: { ...cloneComposition(state), imageLayers }, isRoomClosed };
  const eva = { id: 'eva', relayId: 'eva', name: 'Eva', ...place } as RemoteSource;
  expect(namesForTake({ ...state, imageLayers, remoteSources: [eva], ...more }, onAir, 'guests')).toBe(names);
});

// The first guest sends only to another guest, so viewers do not hear her. The second also sends
// to the master. The third sends to the master as well, but her relay has the slot of a screen
// share, and the answer is still no.
test.each([
  ['has come for the first time', false, ['guest:ada']],
  ['was in the picture before her line failed', true, ['master', 'guest:ada']],
  ['shares her screen, which is heard with its picture', false, ['master'], shareSlotId('ada')],
])('viewers may hear a guest on Preview who %s: %s', (_who, isHeard, sends, slotId = '') => {
  const state = createDefaultStudioState(null);
  // `audioChannelName` must equal the key in `channels` below, since that is what joins the
  // guest's relay to her voice.
  const relay = { id: 'eva', name: 'Eva', sourceType: 'mobile-device', slotId, audioChannelName: 'Eva Audio' };
  const relays = [relay as StudioState['relays'][number]];
  const eva = { id: 'eva', relayId: 'eva', name: 'Eva', ...place } as RemoteSource;
  const voice = { gain: 75, muted: false, type: 'guest', ownBus: 'guest:eva', sends, isForTalk: false };
  const hearing = { guests: [], channels: { 'Eva Audio': voice } };
  const onAir = { composition: cloneComposition(state) };
  expect(mayBeHeard({ ...state, relays, remoteSources: [eva] }, onAir, hearing)).toBe(isHeard);
});

const camera = { ...place, id: 'camera', name: 'Camera 1', deviceId: 'a' };
const ana = { ...place, id: 'ana', name: 'Ana', relayId: 'ana' };
/**
 * The spelling must differ from “Harbour Nights”, or the row that corrects the typo would change
 * nothing.
 */
const title = { ...place, id: 'title', name: 'Title', content: 'Harbor Nigths', style: defaultTextStyle() };
const logo = { ...place, id: 'logo', name: 'Logo', url: 'vn-media://local/semi-final.png' };
const circle = { id: 'circle', tool: 'draw' as const, color: '#fff', size: 4, points: [{ x: 0.5, y: 0.5 }] };
const drawingStrokes = [circle];
const chatBox = { enabled: true, visible: true, locked: false };
const jingle: MediaSource = { ...place, id: 'jingle', name: 'Jingle', kind: 'audio', filePath: '/jingle.mp3' };
/**
 * This is both the picture on air and the start of Preview. A row then edits Preview alone, so
 * each difference comes from the row.
 */
const show = {
  ...cloneComposition(createDefaultStudioState(null)),
  drawingStrokes,
  sources: { chatBox },
  imageLayers: [logo],
  cameraSources: [camera],
  remoteSources: [ana],
  textSources: [title],
};

// Something hidden, deleted or emptied is named as it is, and something with new content as “the
// old” one. A new position is no reason to tell. When one camera replaces another, only the new
// one is named: “Hall” under sources, and nothing under removals.
test.each<[what: string, edit: Partial<StudioState>, names: { sources?: string; removals?: string }]>([
  ['nothing has changed', {}, {}],
  ['a camera is hidden', { cameraSources: [{ ...camera, visible: false }] }, { removals: '“Camera 1”' }],
  ['a camera is deleted', { cameraSources: [] }, { removals: '“Camera 1”' }],
  ['a guest is hidden', { remoteSources: [{ ...ana, visible: false }] }, { removals: 'Ana' }],
  ['a typo is corrected', { textSources: [{ ...title, content: 'Harbour Nights' }] }, { removals: 'the old “Title”' }],
  ['a text is emptied', { textSources: [{ ...title, content: '' }] }, { removals: '“Title”' }],
  [
    'a picture is replaced',
    { imageLayers: [{ ...logo, url: 'vn-media://local/final.png' }] },
    { removals: 'the old “Logo”' },
  ],
  ['the chat is hidden', { sources: { chatBox: { ...chatBox, visible: false } } }, { removals: '“Chat box”' }],
  ['the drawing is erased', { drawingStrokes: [] }, { removals: '“Drawing”' }],
  [
    'the drawing goes on',
    { drawingStrokes: [...drawingStrokes, { ...circle, id: 'arrow' }] },
    { removals: 'the old “Drawing”' },
  ],
  ['a camera is moved', { cameraSources: [{ ...camera, x: 90 }] }, {}],
  ['a jingle is added', { mediaSources: [jingle] }, { sources: '“Jingle”' }],
  ['a jingle is added and switched off', { mediaSources: [{ ...jingle, visible: false }] }, {}],
  [
    'a film is added with its sound only',
    { mediaSources: [{ ...jingle, kind: 'video', stageHidden: true }] },
    { sources: '“Jingle”' },
  ],
  ['another camera replaces it', { cameraSources: [{ ...camera, id: 'b', name: 'Hall' }] }, { sources: '“Hall”' }],
])('on air, %s on Preview', (_what, edit, { sources = '', removals = '' }) => {
  const state = { ...createDefaultStudioState(null), ...show, activeScene: 'show', isVero: true, ...edit };
  const onAir = { sceneId: 'show', composition: show };
  expect(namesForTake(state, onAir, 'sources')).toBe(sources);
  // No row adds a guest, so this holds for the whole table.
  expect(namesForTake(state, onAir, 'guests')).toBe('');
  expect(namesForTake(state, onAir, 'removals')).toBe(removals);
});

const pause = { ...logo, id: 'pause', name: 'Back soon' };
const late = { ...ana, id: 'late', name: 'Late', relayId: 'late' };

// In a closed session, neither new sources nor new guests are offered, only removals are named. A
// picture does not make up for a hidden camera, but another guest does. Opening another scene does
// not silence the removals either: the third row names the camera and Ana, each on a line of its
// own.
test.each<[what: string, edit: Partial<StudioState>, removals: string]>([
  ['the camera is hidden', { cameraSources: [{ ...camera, visible: false }] }, '“Camera 1”'],
  [
    'a picture takes the place of the camera',
    { cameraSources: [{ ...camera, visible: false }], imageLayers: [logo, pause] },
    '“Camera 1”',
  ],
  [
    'a scene with a picture alone is opened',
    { activeScene: 'pause', cameraSources: [], remoteSources: [], imageLayers: [pause] },
    '“Camera 1”\nAna',
  ],
  ['somebody takes the place of the camera', { cameraSources: [], remoteSources: [ana, late] }, ''],
  ['a picture that may be for the room alone replaces another', { imageLayers: [pause] }, ''],
])('in a closed session, %s on Preview', (_what, edit, removals) => {
  // Even an operator who has pressed TAKE for removals twice is still told about them here.
  const takesLearned = { sources: 2, guests: 2, removals: 2 };
  const session = { takesLearned, activeScene: 'show', isVero: true };
  const state = { ...createDefaultStudioState(null), ...show, ...session, ...edit };
  const namesOf = (kind: 'sources' | 'guests' | 'removals') =>
    namesForTake(state, { sceneId: 'show', composition: show, isRoomClosed: true }, kind);
  expect([namesOf('sources'), namesOf('guests'), namesOf('removals')]).toEqual(['', '', removals]);
});

// In the table above, a replacement is named under sources and its removal is left out. Here
// sources are already learned, with a count of 2, so that hint stays empty and the removal has to
// be named instead.
test('on the second day, whoever puts another picture in place of one on Preview is told that viewers still see the old one', () => {
  const next = { ...logo, id: 'next', name: 'Next' };
  const takesLearned = { sources: 2, guests: 0, removals: 0 };
  const hidden = { ...logo, visible: false };
  const state = { ...createDefaultStudioState(null), ...show, activeScene: 'show', isVero: true, takesLearned };
  const edited = { ...state, imageLayers: [hidden, next] };
  const namesOf = (kind: 'sources' | 'removals') => namesForTake(edited, { sceneId: 'show', composition: show }, kind);
  expect([namesOf('sources'), namesOf('removals')]).toEqual(['', '“Logo”']);
});

// Both rows have learned sources with a count of 2. With no picture on air, the camera is named
// all the same. With the logo on both sides, viewers see something, and the answer is empty.
test.each([
  ['nothing, since last week somebody hid the camera', [], '“Camera 1”'],
  ['a picture', [logo], ''],
])('whoever knows TAKE shows the camera on Preview, while viewers see %s', (_what, imageLayers, names) => {
  // The hidden camera is part of the composition on air, so showing it on Preview changes a source
  // that is already there and adds none.
  const hidden = {
    ...cloneComposition(createDefaultStudioState(null)),
    cameraSources: [{ ...camera, visible: false }],
  };
  const takesLearned = { sources: 2, guests: 2, removals: 0 };
  const state = { ...createDefaultStudioState(null), activeScene: 'show', isVero: true, takesLearned };
  const edited = { ...state, imageLayers, cameraSources: [camera] };
  expect(namesForTake(edited, { sceneId: 'show', composition: { ...hidden, imageLayers } }, 'sources')).toBe(names);
});

// The window is on air but not on Preview, which would count as a removal. Listed in `lost`, it is
// left out, so the same state gives “Slides” first and then nothing.
test('a shared window that has closed and left Preview is no longer seen by viewers either', () => {
  const slides = { ...place, id: 'slides', name: 'Slides' } as ScreenSource;
  const composition = { ...show, screenShares: [slides] };
  const state = { ...createDefaultStudioState(null), ...show, activeScene: 'show', isVero: true };
  const namesWith = (lost: ScreenSource[]) => namesForTake(state, { sceneId: 'show', composition, lost }, 'removals');
  expect([namesWith([]), namesWith([slides])]).toEqual(['“Slides”', '']);
});
