/*
 * Drives the teleprompter with a fake clock and simulated views, and checks where the text is
 * after a given time. `start` makes a prompter with one active script, and its helpers add a panel
 * or a presenter screen, which wrap at different heights and so move at different speeds. Places
 * count lines: 1.5 is halfway through the second one. A crash of the page is played by handing the
 * `moment` of one prompter to `goOn` of the next.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createTeleprompter, type ReadingPane } from './createTeleprompter';
import { pathThrough } from './place';
import { loadScripts, type ScriptStorage } from './storedScripts';

// The place is worked out from `performance.now()`, but renewals and the end of the text come from
// timers. Both have to advance together for the places below to be right.
beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

const pane = (isPresenter: boolean, lineHeight: number): ReadingPane => ({
  isPresenter,
  travel: (from, withinMs) => {
    // Four marks for three lines: the last one is the end of the text. At 10 pixels a second, a
    // line of 100 pixels takes 10 s.
    const marks = [0, 1, 2, 3].map((place) => ({ place, top: place * lineHeight }));
    return pathThrough(marks, from, { pixelsPerSecond: 10, withinMs });
  },
  pagesFrom: (from, pages) => from + pages,
});

/** Three lines, which take 10 s each on the panel and 20 s on a presenter screen. */
const start = (storage: ScriptStorage = { getItem: () => null, setItem: () => {} }) => {
  const told: string[] = [];
  // Uses the faked `setTimeout`, and returns the function with which the prompter cancels a
  // renewal before it plans a new path.
  const runAfter = (ms: number, run: () => void) => {
    const timer = setTimeout(run, ms);
    return () => clearTimeout(timer);
  };
  const notices = { showNoticeModal: ({ title }: { title: string }) => void told.push(title) };
  const prompter = createTeleprompter({ storage, host: undefined, page: new EventTarget(), notices, runAfter });
  // No script is active yet, so saving this one makes it active, at its top.
  prompter.saveScript({ id: 'a', name: 'News', text: 'one\ntwo\nthree' });
  prompter.open();
  return {
    ...prompter,
    told,
    showPanel: () => prompter.show(pane(false, 100)),
    showPresenter: () => prompter.show(pane(true, 200)),
    pass: (seconds: number) => vi.advanceTimersByTime(seconds * 1000),
  };
};

test('the text moves at its speed, and stops at its end', () => {
  const prompter = start();
  prompter.showPanel();
  prompter.setPlaying(true);
  prompter.pass(25);
  expect(prompter.place()).toBeCloseTo(2.5);
  // The text ends after 30 s: at 29.9 s it still moves, at 30.1 s it has stopped.
  prompter.pass(4.9);
  expect(prompter.state.getState().isPlaying).toBe(true);
  prompter.pass(0.2);
  expect(prompter.state.getState().isPlaying).toBe(false);
  // Exact, because the end replaces the path with a single resting point.
  expect(prompter.place()).toBe(3);
});

test('for the next take, Play begins at the top again after the text has ended', () => {
  const prompter = start();
  prompter.showPanel();
  prompter.setPlaying(true);
  prompter.pass(31);
  // From place 3 there is no way onward, so this press goes to 0 first, and 10 s later the text is
  // at 1.
  prompter.setPlaying(true);
  prompter.pass(10);
  expect([prompter.state.getState().isPlaying, prompter.place()]).toEqual([true, expect.closeTo(1)]);
});

test('the presenter screen sets the pace while it is open, and the text does not jump', () => {
  const prompter = start();
  prompter.showPanel();
  prompter.setPlaying(true);
  prompter.pass(10);
  // From here a line takes 20 s, so the next 10 s add only 0.5. Once the screen closes, the panel
  // leads again and 10 s add a whole line.
  const close = prompter.showPresenter();
  expect(prompter.place()).toBeCloseTo(1);
  prompter.pass(10);
  expect(prompter.place()).toBeCloseTo(1.5);
  close();
  prompter.pass(10);
  expect(prompter.place()).toBeCloseTo(2.5);
});

test('correcting the script does not move the text of the speaker, and closing the panel does not stop it', () => {
  const prompter = start();
  const closePresenter = prompter.showPresenter();
  prompter.setPlaying(true);
  prompter.pass(30);
  prompter.saveScript({ id: 'a', name: 'News', text: 'zero\none\ntwo\nthree' });
  // After 30 s the speaker was at 1.5. The new line above pushes their words down by one, so the
  // place becomes 2.5.
  expect(prompter.place()).toBeCloseTo(2.5);
  prompter.close();
  prompter.pass(5);
  expect(prompter.place()).toBeCloseTo(2.75);
  prompter.open();
  expect(prompter.place()).toBeCloseTo(2.75);

  // The next time, the text waits at its top.
  prompter.close();
  closePresenter();
  // The text was still set to play when the screen closed. Now that no presenter is left, opening
  // stops it and returns to 0, so the panel's five seconds move nothing.
  prompter.open();
  prompter.showPanel();
  prompter.pass(5);
  expect(prompter.place()).toBe(0);
});

test('another page resumes at the place of the speaker, once their screen is back', () => {
  const first = start();
  first.showPresenter();
  first.setPlaying(true);
  first.pass(10);
  const second = start();
  second.goOn(first.moment());
  second.showPanel();
  // Nothing moves in these seconds: the panel alone does not count as the screen that the speaker
  // is waiting for.
  second.pass(3);
  // It dies as well.
  const third = start();
  third.goOn(second.moment());
  third.showPanel();
  third.pass(3);
  third.showPresenter();
  // Still the 0.5 that the first page reached in 10 s, after being handed on twice.
  expect(third.place()).toBeCloseTo(0.5);
  third.pass(10);
  expect(third.place()).toBeCloseTo(1);
});

test('opening or closing the panel before the screen of the speaker is back does not move their text', () => {
  const first = start();
  first.showPresenter();
  first.setPlaying(true);
  first.pass(10);
  const next = start();
  next.goOn(first.moment());
  // `isPresented` came over with the moment, so closing and opening keep the place of 0.5 and do
  // not go to the top.
  next.close();
  next.open();
  next.showPresenter();
  next.pass(10);
  expect(next.place()).toBeCloseTo(1);
});

test('if the screen of the speaker does not come back, the text moves at the next press on Play', () => {
  const first = start();
  first.showPresenter();
  first.setPlaying(true);
  const next = start();
  next.goOn(first.moment());
  next.showPanel();
  // Any press looks again whether a presenter screen is there. It finds none and ends the waiting,
  // so the next Play moves at the speed of the panel.
  next.setPlaying(false);
  next.setPlaying(true);
  next.pass(10);
  expect(next.place()).toBeCloseTo(1);
});

test('without a presenter screen both begin at the top', () => {
  const prompter = start();
  prompter.showPanel();
  // Closing goes to the top, and so does saving the same script, because nobody reads it on a
  // presenter screen.
  for (const leave of [prompter.close, () => prompter.saveScript({ id: 'a', name: '', text: 'one\ntwo' })]) {
    prompter.glide(() => 1.5);
    prompter.pass(1);
    expect(prompter.place()).toBe(1.5);
    leave();
    expect(prompter.place()).toBe(0);
  }
});

test('the text stands still while it is dragged; quick turns of the wheel add up', () => {
  const prompter = start();
  prompter.showPanel();
  prompter.setPlaying(true);
  // Holding puts the text at 1 without ending playback, so it goes on from there by itself once it
  // is let go.
  prompter.hold(1);
  prompter.pass(5);
  expect(prompter.place()).toBe(1);
  prompter.letGo();
  prompter.pass(5);
  expect(prompter.place()).toBeCloseTo(1.5);
  prompter.setPlaying(false);
  // No time passes between the turns, so each starts from the target of the one before: 1.75, 2,
  // 2.25. Starting from the visible place would end at 1.75.
  for (let turn = 0; turn < 3; turn += 1) prompter.glide((from) => from + 0.25);
  prompter.pass(1);
  expect(prompter.place()).toBeCloseTo(2.25);
});

test('the speaker can read on while another script is written, and a draft survives a reload', () => {
  const kept = new Map<string, string>();
  const storage = {
    getItem: (key: string) => kept.get(key) ?? null,
    setItem: (key: string, text: string) => void kept.set(key, text),
  };
  const prompter = start(storage);
  const activeScript = () => prompter.state.getState().activeScriptId;
  prompter.showPresenter();
  prompter.setPlaying(true);
  prompter.addScript({ name: '', text: '' });
  prompter.pass(20);
  // The new script is only a draft. Script `a` stays active and has moved one line in 20 s.
  expect([activeScript(), prompter.place()]).toEqual(['a', expect.closeTo(1)]);
  prompter.leaveEditor();
  expect([activeScript(), prompter.place()]).toEqual(['a', expect.closeTo(1)]);

  prompter.addScript({ name: 'Weather', text: 'Rain' });
  prompter.typeScript({ text: 'Sun' });
  // Longer than the delay with which typing is stored, so the draft is in the storage before it is
  // read back.
  prompter.pass(1);
  const { draft } = loadScripts(storage);
  expect(draft).toMatchObject({ name: 'Weather', text: 'Sun' });
  if (draft) prompter.saveScript(draft);
  prompter.pass(1);
  // 22 s in all, at 20 s a line. Saving the other script neither stopped the text nor took it from
  // the speaker.
  expect([activeScript(), prompter.place()]).toEqual(['a', expect.closeTo(1.1)]);
  expect(prompter.state.getState().scripts.map(({ text }) => text)).toContain('Sun');
  expect(prompter.told).toEqual(['“Weather” is saved.']);
});

test('another script interrupts a speaker in the middle of theirs; the same one, chosen again, goes on', () => {
  const prompter = start();
  prompter.showPanel();
  prompter.setPlaying(true);
  prompter.pass(5);
  expect(prompter.interruptsSpeaker('b')).toBe(false);
  prompter.showPresenter();
  // The place is 0.5, in the middle of `a`: only a different script would interrupt.
  expect(['a', 'b'].map(prompter.interruptsSpeaker)).toEqual([false, true]);
  prompter.selectScript('a');
  prompter.pass(10);
  expect(prompter.place()).toBeCloseTo(1);
  // The 40 s that were left have passed. At the end, as at the top after `restart`, there is
  // nothing to interrupt.
  prompter.pass(60);
  expect(prompter.interruptsSpeaker('b')).toBe(false);
  prompter.restart();
  expect(prompter.interruptsSpeaker('b')).toBe(false);
});

test('the speaker can read on while their script is corrected', () => {
  const prompter = start();
  prompter.showPresenter();
  prompter.setPlaying(true);
  prompter.editScript();
  prompter.pass(20);
  prompter.saveScript({ id: 'a', name: 'News', text: 'one\ntwo\nthree!' });
  prompter.pass(20);
  expect(prompter.place()).toBeCloseTo(2);
});

test('a script that is too long loses only the end of the pasted text, and the operator is told', () => {
  const prompter = start();
  prompter.addScript({ name: 'Long', text: 'Welcome. Goodbye.' });
  // 9 + 39,990 + 2 + 8 = 40,009 units, as the emoji counts as two. Nine have to go, and they come
  // from the end of the pasted part, so "Goodbye." survives.
  prompter.typeScript({ text: `Welcome. ${'a'.repeat(39_990)}😀Goodbye.` });
  const { text = '' } = prompter.state.getState().draft ?? {};
  expect([text.length, text.slice(0, 9), text.slice(-9)]).toEqual([40_000, 'Welcome. ', 'aGoodbye.']);
  expect(prompter.told).toEqual(['The script is too long']);
});

test('a script that cannot be saved can still be used, and the operator is told at once', () => {
  const setItem = () => {
    throw new DOMException('full', 'QuotaExceededError');
  };
  // `start` already saves a script, so the failure shows without any further step, and the script
  // stays in the state.
  const prompter = start({ getItem: () => null, setItem });
  expect(prompter.told).toEqual(['The script cannot be saved']);
  expect(prompter.state.getState().scripts).toHaveLength(1);
});
