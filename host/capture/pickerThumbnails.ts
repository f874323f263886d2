import type { Desktop, DesktopSource, Stills } from '../../shell/index';
import { withLookupDeadline } from './lookups';

const THUMBNAIL = { width: 640, height: 360 };
/** A page that crashed or was reloaded cannot report that its picker has closed. */
const ABANDONED_AFTER_MS = 5000;

/** The thumbnails for one opening of the picker. */
export const createPickerThumbnails = (desktop: Pick<Desktop, 'openStills'>) => {
  let open: Stills | undefined;
  let abandoned: ReturnType<typeof setTimeout> | undefined;

  const close = () => {
    clearTimeout(abandoned);
    open?.close();
    open = undefined;
  };

  /** Lists every source, with only those thumbnails that have changed. After a close or a failure, all are included. */
  const list = async (): Promise<DesktopSource[]> => {
    clearTimeout(abandoned);
    open ??= desktop.openStills(THUMBNAIL);
    const asked = open;
    try {
      const sources = await withLookupDeadline(asked.list({ types: ['screen', 'window'] }), 'source lookup timed out');
      if (asked === open) abandoned = setTimeout(close, ABANDONED_AFTER_MS);
      return sources;
    } catch (error) {
      if (asked === open) close();
      throw error;
    }
  };

  return { list, close };
};
