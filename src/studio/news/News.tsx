import { useEffect } from 'react';
import { useStore } from '../../store';
import { AnnouncementDialog } from './announcement/AnnouncementDialog';
import { useNews } from './createNews';
import { UpdateDialog } from './update/UpdateDialog';
import { WhatsNewDialog } from './whatsNew/WhatsNewDialog';

/** Long enough to catch a press that was meant for the page below. */
const ANSWERS_AFTER_MS = 1000;

/** Ignores keys and clicks just after a dialog has opened by itself, so that none closes it unread. */
const useQuietStart = (opensByItself: boolean) => {
  useEffect(() => {
    if (!opensByItself) return;
    const starting = new AbortController();
    const swallow = (event: Event) => {
      event.preventDefault();
      event.stopImmediatePropagation();
    };
    for (const press of ['keydown', 'click'])
      window.addEventListener(press, swallow, { capture: true, signal: starting.signal });
    const timer = setTimeout(() => starting.abort(), ANSWERS_AFTER_MS);
    return () => {
      clearTimeout(timer);
      starting.abort();
    };
  }, [opensByItself]);
};

export const News = () => {
  const { shown, announcement } = useStore(useNews().store, (state) => state);
  useQuietStart(shown?.isAsked === false);
  if (shown?.name === 'update') return <UpdateDialog />;
  if (shown?.name === 'notes') return <WhatsNewDialog />;
  return shown && announcement ? <AnnouncementDialog announcement={announcement} /> : null;
};
