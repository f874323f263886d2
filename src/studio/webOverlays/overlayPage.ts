import type { VarNeloBridge } from '../../../bridge/mainWindow';
import type { WebSource } from '../composition';
import { urlHost } from './overlayRules';
import type { PagePictures } from './pictures/pagePictures';
import type { PageNews } from './pictures/pageWorker';
import type { WantedPage } from './wantedPages';

/** The host offers either all of these methods or none. */
export type OverlayHost = Required<NonNullable<VarNeloBridge['webOverlay']>>;

type Given = {
  id: string;
  host: OverlayHost;
  source: WebSource;
  openPictures: (page: WebSource, hear: (news: PageNews) => void) => PagePictures;
  failed: (message: string) => void;
  stopped: () => void;
  addLog: (line: string) => void;
};

/** The pause doubles after each loss: a browser that dies at once is short of memory, and each start needs more. */
const AGAIN_AFTER_MS = 1000;
const LONGEST_PAUSE_MS = 30_000;
/** After running for this long, a page gets the shortest pause again. */
const HEALTHY_AFTER_MS = 60_000;
/** If a page that begins anew has not painted by then, its old picture comes back, as long as there is one. */
const BEGINS_WITHIN_MS = 1000;
/** If there is none either, its scene begins without the page. A page that waits for an alert may paint nothing. */
const AWAITED_FOR_MS = 1250;

/**
 * Runs one page: opens it in the host, or finds it there, and collects its pictures. If the host's browser has ended,
 * the page is opened again. Until then, the layer shows the last picture.
 */
export const runOverlayPage = ({ id, host, source, openPictures, failed, stopped, addLog }: Given) => {
  let settings = { refreshSeconds: source.refreshSeconds ?? 0, interactive: source.interactive === true };
  let isStopped = false;
  let timer: ReturnType<typeof setTimeout> | undefined;

  let pauseMs = AGAIN_AFTER_MS;
  let connectedAtMs = performance.now();
  /** Where the host offers the pictures of the page. */
  let address: string | undefined;
  let beginning: ReturnType<typeof setTimeout> | undefined;

  const collect = (offered: string) => {
    address = offered;
    pictures.collect(offered);
  };

  const connectAgain = () => {
    if (isStopped) return;
    if (performance.now() - connectedAtMs > HEALTHY_AFTER_MS) pauseMs = AGAIN_AFTER_MS;
    timer = setTimeout(connect, pauseMs);
    pauseMs = Math.min(LONGEST_PAUSE_MS, pauseMs * 2);
  };
  const connect = async () => {
    const { url, width, height } = source;
    const opened = await host.open({ id, url, width, height, ...settings }).catch(() => undefined);
    if (isStopped) return;
    connectedAtMs = performance.now();
    if (opened?.ok) {
      if (opened.error) failed(opened.error);
      addLog(`[web-overlay] ${source.name} restored (${opened.width}x${opened.height}) ${urlHost(url)}`);
      return collect(opened.pictures);
    }
    failed(opened?.message || 'The overlay page could not be opened.');
    connectAgain();
  };
  const openTrack = () =>
    openPictures(source, ({ kind, reason }) => {
      if (kind === 'lost') connectAgain();
      else addLog(`[web-overlay] ${id} frame decode failed: ${reason}`);
    });
  let pictures = openTrack();
  let seen: WantedPage['view'];

  const endBeginning = () => {
    if (!beginning) return;
    clearTimeout(beginning);
    beginning = undefined;
    if (address) collect(address);
  };

  return {
    get stream() {
      return pictures.stream;
    },
    connect,
    /** For a page that the host has opened already. */
    collect,
    /**
     * Loads the page anew. Its pictures get a new track, which `showTrack` must put in the place of the old one. So
     * nobody sees the old page again, and the scene waits for the new one, as for every source that has just come.
     */
    beginAnew: (showTrack: () => void) => {
      // The page is only just being opened.
      if (!address) return;
      const before = pictures;
      pictures = openTrack();
      pictures.look(seen);
      showTrack();
      before.stop();
      clearTimeout(beginning);
      beginning = setTimeout(endBeginning, BEGINS_WITHIN_MS);
      setTimeout(pictures.endWaiting, AWAITED_FOR_MS);
      void host.reload({ id });
    },
    /** The page has painted, or could not be loaded and shows what it showed before. */
    settle: endBeginning,
    follow: ({ view, ...wanted }: WantedPage, isLooked: boolean) => {
      const next = { refreshSeconds: wanted.refreshSeconds, interactive: isLooked || wanted.isInteractive };
      const { refreshSeconds, interactive } = settings;
      settings = next;
      if (next.refreshSeconds !== refreshSeconds) void host.setRefresh({ id, refreshSeconds: next.refreshSeconds });
      if (next.interactive !== interactive) void host.setInteractive({ id, interactive: next.interactive });
      if (JSON.stringify(view) === JSON.stringify(seen)) return;
      seen = view;
      pictures.look(view);
    },
    stop: () => {
      isStopped = true;
      clearTimeout(timer);
      clearTimeout(beginning);
      pictures.stop();
      void host.close({ id });
      stopped();
    },
  };
};
export type OverlayPage = ReturnType<typeof runOverlayPage>;
