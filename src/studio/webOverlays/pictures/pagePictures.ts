import type { WebSource } from '../../composition';
import type { PageJob, PageNews, PageView } from './pageWorker';

/** The track with the pictures of a page. If the browser that paints them ends, the track keeps the last picture. */
export const openPagePictures = (page: Pick<WebSource, 'url' | 'width' | 'height'>, hear: (news: PageNews) => void) => {
  const track = new MediaStreamTrackGenerator({ kind: 'video' });
  const worker = new Worker(new URL('./pageWorker.ts', import.meta.url), { type: 'module', name: 'web-page' });
  const tell = (job: PageJob, transfer: Transferable[] = []) => worker.postMessage(job, transfer);
  worker.onmessage = ({ data }: MessageEvent<PageNews>) => hear(data);
  worker.onerror = ({ message }) => hear({ kind: 'unreadable', reason: message });
  tell({ frames: track.writable, page: { width: page.width, height: page.height } }, [track.writable]);

  return {
    stream: new MediaStream([track]),
    collect: (address: string) => tell({ address }),
    /** Shows an empty picture if the page has not painted yet. */
    endWaiting: () => tell({ isLate: true }),
    /** Without a view, nobody sees the page. */
    look: (view: PageView | undefined) => tell({ view }),
    stop: () => {
      worker.terminate();
      track.stop();
    },
  };
};
export type PagePictures = ReturnType<typeof openPagePictures>;
