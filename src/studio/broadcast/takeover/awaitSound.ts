import type { Notices, StudioNotice } from '../../runtime';
import type { Sound } from '../../sound';
import { pause } from '../waiting';

/** A mix that has just been made takes a moment, too. */
const STARTS_WITHIN_MS = 1000;
const LOOK_EVERY_MS = 100;

const KEPT_BACK = 'Your browser keeps all sound back until you press something in this page.';
const ON_AIR_AGAIN = {
  title: 'Press anywhere to go on air again',
  text: `${KEPT_BACK} Your broadcast goes on as soon as you do.`,
};
export const HEARD_AGAIN = {
  title: 'Press anywhere to be heard again',
  text: `${KEPT_BACK} Until then your guests hear nothing.`,
};

export type HeldSound = {
  tapMaster: Sound['tapMaster'];
  notices: Pick<Notices, 'showNoticeModal' | 'closeNoticeModal'>;
};

/**
 * An ordinary browser lets a page that was loaded again play nothing before somebody has pressed something, unless a
 * microphone is open. The audience would see a broadcast without a sound.
 */
export const awaitSound = async (
  { tapMaster, notices }: HeldSound,
  { notice = ON_AIR_AGAIN, isWanted = () => true }: { notice?: StudioNotice; isWanted?: () => boolean } = {},
): Promise<void> => {
  const tap = tapMaster('takeover');
  const asksAt = performance.now() + STARTS_WITHIN_MS;
  let isAsking = false;
  while (!tap.isRunning() && isWanted()) {
    if (!isAsking && performance.now() > asksAt) {
      isAsking = true;
      notices.showNoticeModal({ ...notice, acceptText: 'Go on', holdsUp: true });
    }
    await pause(LOOK_EVERY_MS);
  }
  if (isAsking) notices.closeNoticeModal();
  tap.dispose();
};
