import type { Notices, StudioNotice } from '../../runtime';
import type { Sound } from '../../sound';
import { pause } from '../waiting';

/** A new mix also needs a moment to start, so the operator is not asked at once. */
const STARTS_WITHIN_MS = 1000;
const LOOK_EVERY_MS = 100;

const BLOCKED = 'Your browser blocks sound until you click this page.';
const ON_AIR_AGAIN = {
  title: 'Click anywhere to go on air again',
  text: `${BLOCKED} Your broadcast resumes as soon as you do.`,
};
export const HEARD_AGAIN = {
  title: 'Click anywhere to be heard again',
  text: `${BLOCKED} Until then, your guests hear nothing.`,
};

export type HeldSound = {
  tapMaster: Sound['tapMaster'];
  notices: Pick<Notices, 'showNoticeModal' | 'closeNoticeModal'>;
};

/**
 * Waits until the page may play sound. A browser mutes a reloaded page until the operator clicks it, unless a microphone
 * is open, and the audience would get a silent broadcast.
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
      notices.showNoticeModal({ ...notice, acceptText: 'Resume', holdsUp: true });
    }
    await pause(LOOK_EVERY_MS);
  }
  if (isAsking) notices.closeNoticeModal(notice.title);
  tap.dispose();
};
