import type { Notices, StudioNotice } from '../../runtime';
import type { Sound } from '../../sound';
import { pause } from '../waiting';

/** A mix that has just been made takes a moment, too. */
const STARTS_WITHIN_MS = 1000;
const LOOK_EVERY_MS = 100;

const HELD_BACK: StudioNotice = {
  title: 'Press anywhere to go on air again',
  text: 'Your browser keeps all sound back until you press something in this page. Your broadcast goes on as soon as you do.',
  acceptText: 'Go on',
  holdsUp: true,
};

export type HeldSound = {
  tapMaster: Sound['tapMaster'];
  notices: Pick<Notices, 'showNoticeModal' | 'closeNoticeModal'>;
};

/**
 * An ordinary browser lets a page that was loaded again play nothing before somebody has pressed something, unless a
 * microphone is open. The audience would see a broadcast without a sound.
 */
export const awaitSound = async ({ tapMaster, notices }: HeldSound): Promise<void> => {
  const tap = tapMaster('takeover');
  const asksAt = performance.now() + STARTS_WITHIN_MS;
  let isAsking = false;
  while (!tap.isRunning()) {
    if (!isAsking && performance.now() > asksAt) {
      isAsking = true;
      notices.showNoticeModal(HELD_BACK);
    }
    await pause(LOOK_EVERY_MS);
  }
  if (isAsking) notices.closeNoticeModal();
  tap.dispose();
};
