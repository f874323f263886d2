import type { WebSource } from '../../composition';
import type { PageJob, PageNews, PageView } from './pageWorker';

/** The track in which the pictures of a page move. It outlives the browser that paints them: the last one stays. */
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
    /** Nobody sees the page without a view. */
    look: (view: PageView | undefined) => tell({ view }),
    stop: () => {
      worker.terminate();
      track.stop();
    },
  };
};
export type PagePictures = ReturnType<typeof openPagePictures>;
