/*
 * Runs notices through a real store to check two rules: which ones remain open after a series of
 * shows and closes, and which ones become dialogs. Each case starts from the default state with a
 * few fields replaced. The results come from `openNotices`, so they cover the newest notice and
 * those below it, oldest first.
 */
import { expect, test } from 'vitest';
import { createStore } from '../../store';
import { createDefaultStudioState } from '../studioState';
import { createNotices, openNotices } from './notices';
import { noContribution, type StudioNotice, type StudioState } from './state';

const studioIn = (situation: Partial<StudioState>) => {
  const store = createStore<StudioState>({ ...createDefaultStudioState(null), ...situation });
  const { showNoticeModal, closeNoticeModal } = createNotices(store);
  return {
    show: showNoticeModal,
    // Closing goes by title, and the newest notice is the one in `noticeModal`. The one below it
    // then moves up.
    closeNewest: () => closeNoticeModal(store.getState().noticeModal?.title ?? ''),
    open: () => openNotices(store.getState()),
  };
};

const saved: StudioNotice = { title: 'Recording saved', text: 'show.mp4', isDone: true };
const failed: StudioNotice = { title: 'Clip failed', text: 'No room.' };
const refused: StudioNotice = { title: 'Snapshot failed', text: 'No picture.' };
/**
 * Its `stop-sending` action demands a decision, so it is a dialog in every situation below.
 */
const unconfirmed: StudioNotice = {
  title: 'Broadcast Still Vero',
  text: 'Viewers may still see you.',
  action: { kind: 'stop-sending' },
};

type Step = StudioNotice | 'close';
// In the third case the second "Clip failed" removes the first and joins at the end, which leaves
// "No picture." before "No disk.". Closing then takes away "No disk." and does not bring back "No
// room.".
test.each<{ steps: Step[]; left: string[] }>([
  { steps: [failed, saved], left: ['No room.', 'show.mp4'] },
  { steps: [failed, saved, 'close'], left: ['No room.'] },
  { steps: [failed, refused, { ...failed, text: 'No disk.' }], left: ['No picture.', 'No disk.'] },
  { steps: [failed, refused, { ...failed, text: 'No disk.' }, 'close'], left: ['No picture.'] },
  { steps: [unconfirmed, saved, 'close'], left: ['Viewers may still see you.'] },
])('no notice is lost (%#)', ({ steps, left }) => {
  const { show, closeNewest, open } = studioIn({ isVero: true });
  for (const step of steps) {
    if (step === 'close') closeNewest();
    else show(step);
  }
  expect(open().map(({ text }) => text)).toEqual(left);
});

const openWebinar = { system: 'varbinar', remoteProduction: { webinar: { state: 'open' } } } as Partial<StudioState>;
// `saved` is done, so it is in the corner even off air. `failed` is a dialog only while nothing is
// at work.
test.each<[string, Partial<StudioState>, string[]]>([
  ['off air', {}, [failed.title, unconfirmed.title]],
  ['on air', { isVero: true }, [unconfirmed.title]],
  ['between two attempts of a recovery', { recoveryBanner: { phase: 'recovering', message: '' } }, [unconfirmed.title]],
  ['while recording', { isRecordingLocal: true }, [unconfirmed.title]],
  ['in an open webinar', openWebinar, [unconfirmed.title]],
  ["in somebody else's show", { contributorSession: { ...noContribution, phase: 'vero' } }, [unconfirmed.title]],
  ['after a broadcast that has failed', { veroFailure: { message: '' } }, [unconfirmed.title]],
])('%s, these notices are dialogs', (_when, situation, dialogs) => {
  const { show, open } = studioIn(situation);
  for (const notice of [saved, failed, unconfirmed]) show(notice);
  // The three titles differ, so all three notices are open here, and those in the corner are
  // dropped.
  expect(open().flatMap(({ title, isInCorner }) => (isInCorner ? [] : [title]))).toEqual(dialogs);
});
