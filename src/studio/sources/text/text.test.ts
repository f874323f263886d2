/*
 * Tests text editing as a whole, from opening the dialog to undo, and then the font and color
 * helpers alone. The editing tests run on real stores joined by `editing`, and check which texts
 * remain and whether the dialog is open, closed or asking. They cover how an edit ends, what a
 * TAKE preserves and what a single undo brings back.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createStore, patch } from '../../../store';
import { canvasWith } from '../canvas.fixture';
import { closeWithLayer } from '../dialogs/editedLayer';
import type { OpenSourceDialog } from '../openDialog';
import { colorInputValue } from './colorInputValue';
import { FALLBACK_FONT_FAMILIES, fontRowsInView, readFontFamilies, searchFontFamilies } from './fontFamilies';
import { createTextEditing } from './textEditing';

// With fake timers the undo tests can put 1000 ms between changes without waiting.
beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

/**
 * Builds a fresh canvas and dialog store for each call, so the tests share nothing. The callback
 * given to `canvasWith` reports whether a text dialog is open, and `closeWithLayer` joins the two
 * stores.
 */
const editing = () => {
  const dialog = createStore<OpenSourceDialog>(null);
  const {
    store,
    actions: texts,
    endStep,
    changeHistory,
  } = canvasWith({ studioScreenMode: 'studio' }, null, () => dialog.getState()?.kind === 'text');
  const { actions } = createTextEditing({ store, dialog, texts, endStep, changeHistory });
  closeWithLayer(store, dialog);
  const shown = () => {
    const open = dialog.getState();
    if (open?.kind !== 'text') return 'closed';
    return open.isAskingToDiscard ? 'asking' : 'open';
  };
  // Empties the dialog store directly, past the editing actions, as when something else takes the
  // dialog's place.
  const close = () => dialog.update(() => null);
  // A TAKE is imitated by raising the epoch by one; nothing else of the state changes.
  const take = () => patch(store, { programTakeEpoch: store.getState().programTakeEpoch + 1 });
  const scene = () => store.getState().activeScene;
  const firstScene = () => store.getState().scenes[0]?.id ?? '';
  return { ...texts, ...actions, shown, close, take, scene, firstScene, all: () => store.getState().textSources };
};

// A new text without words or style changes goes without a question, even if it was named or holds
// only blanks. Words or a style make the dialog ask, and the text stays meanwhile. For an existing
// text a new name is enough to ask.
test.each([
  { isNew: true, change: {}, shown: 'closed', left: 0 },
  { isNew: true, change: { name: 'Named only', content: '  ' }, shown: 'closed', left: 0 },
  { isNew: true, change: { content: 'Words' }, shown: 'asking', left: 1 },
  { isNew: true, change: { style: { italic: true } }, shown: 'asking', left: 1 },
  { isNew: false, change: {}, shown: 'closed', left: 1 },
  { isNew: false, change: { name: 'Other' }, shown: 'asking', left: 1 },
])('dismissed after $change, new: $isNew, the dialog is $shown', ({ isNew, change, shown, left }) => {
  const studio = editing();
  // A new text is created and opened in one step; an existing one is added first and then opened.
  // Either way it is the only text, so index 0 finds it.
  if (isNew) studio.addAndEditText();
  else studio.editTextSource(studio.addTextSource());
  studio.updateTextSource(studio.all()[0]?.id ?? '', change);
  studio.dismissTextEdit();
  expect([studio.shown(), studio.all().length]).toEqual([shown, left]);
});

test('discarding restores the text, even if the dialog was opened twice', () => {
  const studio = editing();
  const id = studio.addTextSource({ content: 'Before', style: { color: '#ff0000' } });
  const before = studio.all();
  studio.editTextSource(id);
  studio.updateTextSource(id, { name: 'Other', content: '', style: { color: '#00ff00', fontSize: 9 } });
  // Opening the same text again must keep the state remembered at first. If it were remembered
  // anew here, discarding would bring back "Other" and not "Before".
  studio.editTextSource(id);
  studio.discardTextEdit();
  expect(studio.all()).toEqual(before);
});

// `left` is what remains after the dialog ends, and `undone` what one undo then gives. After a
// discard, the undo removes "Title" itself, so no trace of the edit is in the history. After
// closing, it takes back the whole edit at once: "Wr" never appears.
test.each([
  { end: 'discardTextEdit', isNew: true, left: ['Title'], undone: [] },
  { end: 'discardTextEdit', isNew: false, left: ['Title'], undone: [] },
  { end: 'close', isNew: true, left: ['Title', 'Wrong'], undone: ['Title'] },
  { end: 'close', isNew: false, left: ['Wrong'], undone: ['Title'] },
] as const)(
  'undo after $end, new: $isNew, never shows what was tried in the dialog',
  ({ end, isNew, left, undone }) => {
    const studio = editing();
    const words = () => studio.all().map(({ content }) => content);
    const title = studio.addTextSource({ content: 'Title' });
    // The pause separates adding the title from the edit that follows.
    vi.advanceTimersByTime(1000);
    if (isNew) studio.addAndEditText();
    else studio.editTextSource(title);
    // `at(-1)` is the newest text: the new one if there is one, otherwise the title.
    for (const content of ['Wr', 'Wrong']) {
      vi.advanceTimersByTime(1000);
      studio.updateTextSource(studio.all().at(-1)?.id ?? '', { content });
    }
    vi.advanceTimersByTime(1000);
    studio[end]();
    vi.advanceTimersByTime(1000);
    expect(words()).toEqual(left);
    studio.undoCanvas();
    expect(words()).toEqual(undone);
  },
);

// The first discard returns to "First verse", the words at the TAKE, and keeps the text although
// it was new. In the second edit the TAKE comes at "Second verse", so one undo from "Third verse"
// stops there.
test('what viewers read after a TAKE stays when later changes are discarded, and is a step of undo', () => {
  const studio = editing();
  const words = () => studio.all().map(({ content }) => content);
  const type = (content: string) => {
    studio.updateTextSource(studio.all().at(-1)?.id ?? '', { content });
    vi.advanceTimersByTime(1000);
  };
  studio.addAndEditText();
  type('First verse');
  studio.take();
  type('Second ver');
  studio.discardTextEdit();
  expect(words()).toEqual(['First verse']);
  studio.editTextSource(studio.all()[0]?.id ?? '');
  type('Second verse');
  studio.take();
  type('Third verse');
  studio.finishTextEdit();
  studio.undoCanvas();
  expect(words()).toEqual(['Second verse']);
});

// Each case starts with "Title" and an empty new text. One text left means that the empty one was
// removed; "Done" keeps both.
test.each<[string, (studio: ReturnType<typeof editing>) => void, left: number]>([
  ['another text is edited', (studio) => studio.editTextSource(studio.all()[0]?.id ?? ''), 1],
  ['another source is pressed', (studio) => studio.finishTextEdit(), 1],
  ['another dialog opens', (studio) => studio.close(), 1],
  [
    'it closes after a TAKE',
    (studio) => {
      studio.take();
      studio.dismissTextEdit();
    },
    1,
  ],
  ['“Done” is pressed', (studio) => studio.keepText(), 2],
  [
    'another scene comes',
    (studio) => {
      // Creating a scene leaves the current one. The test goes back to it, because `all` lists the
      // texts of the scene that is active.
      const scene = studio.scene();
      studio.createScene('Second');
      studio.setActiveScene(scene);
    },
    1,
  ],
])('a new text that is still empty goes when %s, but for “Done”', (_what, leave, left) => {
  const studio = editing();
  studio.createScene('First');
  studio.addTextSource({ content: 'Title' });
  studio.addAndEditText();
  leave(studio);
  expect(studio.all()).toHaveLength(left);
});

// Creating the second scene makes it active, which takes the edited text out of view and closes
// the dialog.
test('the dialog closes with its scene, and does not return with it', () => {
  const studio = editing();
  studio.createScene('First');
  studio.addAndEditText();
  studio.createScene('Second');
  expect(studio.shown()).toBe('closed');
});

// The duplicate holds a text with the same id, so the id alone does not tell the two apart. The
// edit starts in the first scene and the discard comes in the second: it must not write "First"
// over "Second".
test('a text that is being edited leaves the same text of a duplicated scene alone', () => {
  const studio = editing();
  studio.createScene('First');
  const id = studio.addTextSource({ content: 'First' });
  studio.duplicateScene(studio.scene());
  studio.updateTextSource(id, { content: 'Second' });
  const second = studio.scene();
  studio.setActiveScene(studio.firstScene());
  studio.editTextSource(id);
  studio.setActiveScene(second);
  studio.discardTextEdit();
  expect([studio.shown(), studio.all()[0]?.content]).toEqual(['closed', 'Second']);
});

// Names are trimmed, so " Zilla " and "Zilla" become one, and the empty name is dropped. Arial,
// Heebo and Inter come from the Studio's own fonts. The order follows the language and not
// character codes, so the lowercase "cantarell" comes before "Heebo".
test('the fonts of the computer are listed once each, with those of the Studio', async () => {
  const fonts = [' Zilla ', 'Zilla', '', 'cantarell'].map((family) => ({ family }));
  const listed = await readFontFamilies({ queryLocalFonts: async () => fonts });
  expect(listed).toEqual(['Arial', 'cantarell', 'Heebo', 'Inter', 'Zilla']);
});

// The three pages have no font query, one that finds nothing, and one that rejects.
test.each([{}, { queryLocalFonts: async () => [] }, { queryLocalFonts: () => Promise.reject(new Error('Refused')) }])(
  'a computer that does not tell its fonts gets the usual ones',
  async (page) => expect(await readFontFamilies(page)).toEqual(FALLBACK_FONT_FAMILIES),
);

// Blanks around the query and its case do not matter. "Arial" starts with "ar" and precedes
// "Caro", which only contains it. An empty query matches each name at position 0 and so keeps the
// given order.
test.each([
  [' AR ', ['Arial', 'Caro']],
  ['', ['Caro', 'Arial', 'Georgia']],
  ['zz', []],
])('the search for "%s" finds %j', (query, found) =>
  expect(searchFontFamilies(['Caro', 'Arial', 'Georgia'], query)).toEqual(found),
);

// At 2710 px, row 100 is the first in view and 110 the end; four more on either side give 96 and
// 114. Three fonts cap the end at 3.
test.each([
  [0, 5000, { first: 0, end: 13 }],
  [2710, 5000, { first: 96, end: 114 }],
  [0, 3, { first: 0, end: 3 }],
])('scrolled by %i, a list of %i fonts draws %j', (top, count, rows) =>
  expect(fontRowsInView(top, count)).toEqual(rows),
);

// Six digits pass trimmed with their case kept, and three digits are doubled. Eight digits and
// `rgb()` have no accepted form here and give the fallback.
test.each([
  [' #A1b2c3 ', '#A1b2c3'],
  ['#f0a', '#ff00aa'],
  ['#11223344', '#ffffff'],
  ['rgb(1, 2, 3)', '#ffffff'],
])('a color input shows %s as %s', (color, shown) => expect(colorInputValue(color, '#ffffff')).toBe(shown));
