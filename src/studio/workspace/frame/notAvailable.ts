import { type StudioNotice, useStudioActions } from '../../runtime';

/** A command that is refused says why. */
export const notAvailable = (reason: string): StudioNotice => ({ title: 'Not available', text: reason });

/** For a button that leads to something that this Studio does not have. */
export const useRefusal = (reason: string): (() => void) => {
  const { showNoticeModal } = useStudioActions();
  return () => showNoticeModal(notAvailable(reason));
};
