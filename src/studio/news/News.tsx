import { useEffect } from 'react';
import { useStore } from '../../store';
import { AnnouncementDialog } from './announcement/AnnouncementDialog';
import { useNews } from './createNews';
import { UpdateDialog } from './update/UpdateDialog';
import { WhatsNewDialog } from './whatsNew/WhatsNewDialog';

/** Longer than a key that was meant for what lies below takes to arrive. */
const ANSWERS_AFTER_MS = 1000;

/** What nobody has opened is not closed by a key that was on its way. */
const useQuietStart = (opensByItself: boolean) => {
  useEffect(() => {
    if (!opensByItself) return;
    const swallow = (event: KeyboardEvent) => {
      event.preventDefault();
      event.stopImmediatePropagation();
    };
    const stop = () => window.removeEventListener('keydown', swallow, { capture: true });
    window.addEventListener('keydown', swallow, { capture: true });
    const timer = setTimeout(stop, ANSWERS_AFTER_MS);
    return () => {
      clearTimeout(timer);
      stop();
    };
  }, [opensByItself]);
};

/** The one piece of news of the moment. */
export const News = () => {
  const { shown, announcement } = useStore(useNews().store, (state) => state);
  useQuietStart(shown?.isAsked === false);
  if (shown?.name === 'update') return <UpdateDialog />;
  if (shown?.name === 'notes') return <WhatsNewDialog isAsked={shown.isAsked} />;
  return shown && announcement ? <AnnouncementDialog announcement={announcement} /> : null;
};
