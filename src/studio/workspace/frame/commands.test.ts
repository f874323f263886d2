/*
 * Checks the step between scenes, the camera key, the drag that clears a selection, and above all
 * the wording of the questions asked before something is lost. Nothing is rendered: a case takes
 * the default state, replaces a few fields and calls the functions directly. Most question cases
 * match only the part of the text that tells of the loss, so other words may change without
 * breaking them.
 */
import { expect, test } from 'vitest';
import { emptyComposition, type RemoteSource } from '../../composition';
import { inviteSlotId, type RelayRecord } from '../../remote';
import { createNotices, createStore, type StudioState } from '../../runtime';
import { type Confirmation, createWorkspaceUi } from '../../selection';
import { createDefaultStudioState } from '../../studioState';
import { type CommandMeans, createStudioCommands, sceneAfterStep } from './commands';
import { endedByLeaving, questionOf } from './questions';

const empty = createDefaultStudioState(null);
/**
 * Layers need a place and a size to be valid, but no expectation below depends on these numbers.
 */
const box = { x: 0, y: 0, w: 16, h: 9 };
/**
 * The id shows up in both the key and the name: `cameras('a')` is selected as 'camera:a' and is
 * called “Camera a” in a question.
 */
const cameras = (...ids: string[]) => ids.map((id) => ({ ...box, id, name: `Camera ${id}`, deviceId: id }));
/**
 * `contributionId` matters here: without it, the relay would not be counted among the guests who
 * leave. The cast spares the fields that the tests do not need.
 */
const guest = (id: string) => ({ id, sourceType: 'mobile-device', contributionId: id }) as RelayRecord;
/**
 * The address is always present, so the status alone decides whether the link counts as one that
 * stops working.
 */
const inviteThatIs = (inviteStatus: string) =>
  ({ id: 'invite', slotId: inviteSlotId('x'), inviteUrl: 'https://a.test/x', inviteStatus }) as RelayRecord;
const invite = inviteThatIs('active');
const scenes = (...ids: string[]) =>
  ids.map((id) => ({ id, name: id, composition: emptyComposition(empty), createdAt: 0, updatedAt: 0 }));

// The scenes are a, b and c. The second and third rows show the stop at either end. In the last
// one the active scene is unknown, so the step counts from the first scene and reaches b.
test.each([
  { activeScene: 'b', step: 1, reached: 'c' },
  { activeScene: 'c', step: 1, reached: 'c' },
  { activeScene: 'a', step: -1, reached: 'a' },
  { activeScene: 'gone', step: 1, reached: 'b' },
] as const)('a step of $step from scene $activeScene reaches $reached', ({ activeScene, step, reached }) => {
  expect(sceneAfterStep({ scenes: scenes('a', 'b', 'c'), activeScene }, step)).toBe(reached);
});

// A single camera is toggled whatever is selected; with two, the selection decides. In the third
// row 'image:a' has the id of a camera but not its kind, so nothing is toggled and the notice
// appears. Without cameras the key does nothing and gives no notice.
test.each([
  { present: ['a'], selected: 'image:logo', toggled: ['a'], notice: undefined },
  { present: ['a', 'b'], selected: 'camera:b', toggled: ['b'], notice: undefined },
  { present: ['a', 'b'], selected: 'image:a', toggled: [], notice: 'Select the camera to show or hide first.' },
  { present: [], selected: null, toggled: [], notice: undefined },
])('the camera key with cameras $present and $selected selected', ({ present, selected, ...expected }) => {
  const store = createStore<StudioState>({ ...empty, cameraSources: cameras(...present) });
  const toggled: string[] = [];
  const canvas = { toggleCamera: (id: string) => toggled.push(id) };
  const ui = createWorkspaceUi();
  ui.setSelectedElement(selected);
  // These means hold just what this test touches. `recording` is needed although its keys are not
  // pressed, because its functions are read while the table is built. The areas that are missing
  // here are used only inside handlers.
  createStudioCommands({ store, canvas, notices: createNotices(store), recording: {} } as unknown as CommandMeans, ui)[
    'toggle-camera'
  ]?.();
  expect({ toggled, notice: store.getState().noticeModal?.text }).toEqual(expected);
});

// The scene on Vero is 'a' in all rows, so deleting 'a' adds a sentence about what viewers see,
// while deleting 'b' does not: there /production\. This/ shows that nothing stands in between. A
// pattern that ends in `$` also proves that no further loss is named after it.
test.each<[Confirmation, Partial<StudioState>, RegExp]>([
  [{ about: 'source', selectionKey: 'camera:a' }, { cameraSources: cameras('a') }, /^“Camera a”.*Undo cannot/],
  [
    { about: 'source', selectionKey: 'image:a' },
    { cameraSources: cameras('a'), imageLayers: [{ ...box, id: 'a', name: '', url: '' }] },
    /^“Image”.*Undo brings/,
  ],
  [
    { about: 'source', selectionKey: 'camera:a', isCut: true },
    { cameraSources: cameras('a') },
    /Undo cannot bring it back\. Paste adds it again\.$/,
  ],
  [{ about: 'scene', sceneId: 'gone' }, { scenes: scenes('a') }, /“Untitled”/],
  [
    { about: 'scene', sceneId: 'a' },
    { scenes: scenes('a', 'b'), activeScene: 'b' },
    /Vero shows it until the next TAKE/,
  ],
  [{ about: 'scene', sceneId: 'b' }, { scenes: scenes('a', 'b'), activeScene: 'b' }, /production\. This/],
  [
    { about: 'scene', sceneId: 'a' },
    { scenes: scenes('a', 'b'), activeScene: 'a', veroSync: true },
    /Vero then shows “b”/,
  ],
  [
    { about: 'source', selectionKey: 'overlay:chatBox' },
    { sources: { chatBox: { enabled: true, visible: true } } as unknown as StudioState['sources'] },
    /^“Chat box”.*Undo brings it back/,
  ],
  // The guest stays, and goes on sharing it.
  [
    { about: 'source', selectionKey: 'remote:screen' },
    { remoteSources: [{ ...box, id: 'screen', name: 'Slides', relayId: 'production:ana:share' }] as RemoteSource[] },
    /deleted from the canvas\. Undo cannot bring it back\.$/,
  ],
  [{ about: 'all-scenes' }, { scenes: scenes('a') }, /^The scene in/],
  [
    { about: 'all-scenes' },
    { scenes: scenes('a', 'b', 'c'), activeScene: 'c' },
    /^All 3 scenes in .* The open scene is empty, so nothing of them stays\./,
  ],
  [
    { about: 'all-scenes' },
    { scenes: scenes('a', 'b'), activeScene: 'b', cameraSources: cameras('a') },
    /Your canvas stays as it is\./,
  ],
  [{ about: 'end-vero' }, { isVero: true, isRecordingLocal: true }, /recording continues until you stop it\.$/],
  [
    { about: 'end-vero' },
    { isVero: true, relays: [guest('ana'), guest('omar'), invite] },
    /Your 2 guests leave, and links/,
  ],
  [{ about: 'end-vero' }, { isVero: true, relays: [invite] }, /Links that you have given out stop working\.$/],
  // It works again when its guest leaves.
  [{ about: 'end-vero' }, { isVero: true, relays: [inviteThatIs('used')] }, /stop working\.$/],
  [{ about: 'end-vero' }, { isVero: true, relays: [inviteThatIs('revoked')] }, /every destination\.$/],
  [{ about: 'end-vero' }, { isVero: true, veroSource: 'remote' }, /phone goes on broadcasting/],
  // Somebody at the door has a row in Sources, but no layer.
  [
    { about: 'source', selectionKey: 'remote:remote:ana' },
    { relays: [{ ...guest('ana'), name: 'Ana' }] },
    /“Ana” .* Their link will not let them back in\.$/,
  ],
])('the question about %j says what will be lost', (confirmation, state, text) => {
  // The row's fields replace those of the default state. If no question came back, the text would
  // be undefined and the match would fail, so this also proves that something is asked.
  expect(questionOf(confirmation, { ...empty, ...state }, 'a')?.text).toMatch(text);
});

// The default state has no broadcast and no camera 'a', so both subjects are gone and the question
// must be undefined rather than an empty text.
test.each<Confirmation>([{ about: 'end-vero' }, { about: 'source', selectionKey: 'camera:a' }])(
  'nothing is asked about $about once it has gone',
  (confirmation) => expect(questionOf(confirmation, empty, '')).toBeUndefined(),
);

// Two steps leave the text selected and the third clears the selection, so a slight slip of the
// pointer does not lose it.
test.each([
  { steps: 2, selected: 'text:a' },
  { steps: 3, selected: null },
])('after a drag of $steps steps the selection is $selected', ({ steps, selected }) => {
  const ui = createWorkspaceUi();
  ui.setSelectedElement('text:a');
  for (let step = 0; step < steps; step += 1) ui.setCenterGuides({ left: false });
  // Ends the drag. This call must not count as a step of its own, or the selection would already
  // be gone after two.
  ui.setCenterGuides({ v: false, h: false });
  expect(ui.store.getState().selectedElement).toBe(selected);
});

// In the webinar the guest stays, so neither text says that somebody leaves. In the last row the
// webinar belongs to another Studio: its attendee is not counted, and the webinar is not named
// among the things that end.
test.each<[string, Partial<StudioState>, { endVero: string; exit: string }]>([
  [
    'with a guest',
    { relays: [guest('ana')] },
    { endVero: 'Your guest leaves.', exit: 'This ends your broadcast on every destination. Your guest leaves.' },
  ],
  [
    'in a webinar',
    { relays: [guest('ana')], system: 'varbinar', remoteProduction: { id: 'p', webinar: { state: 'open' } } },
    {
      endVero: 'The webinar stays open: people in it still see and hear you.',
      exit: "This ends your broadcast on every destination and the webinar for everybody in it. The webinar's link works again when you open it.",
    },
  ],
  [
    'while another Studio holds a webinar',
    {
      relays: [{ ...guest('ana'), webinarRole: 'attendee' } as RelayRecord],
      remoteProduction: { id: 'p', isLeading: false, webinar: { enabled: true, state: 'open' } },
    },
    {
      endVero: 'This ends your broadcast on every destination.',
      exit: 'This ends your broadcast on every destination.',
    },
  ],
])('on air %s, the questions before an end say who goes home and what goes on', (_where, state, { endVero, exit }) => {
  // `isVero` comes last, so a row cannot take the Studio off air.
  const now = { ...empty, ...state, isVero: true };
  // Only the end of this text is compared, as its opening sentence is the same in all rows. The
  // text for leaving is compared as a whole.
  expect(questionOf({ about: 'end-vero' }, now, 'a')?.text.endsWith(endVero)).toBe(true);
  expect(endedByLeaving(now)).toBe(exit);
});
