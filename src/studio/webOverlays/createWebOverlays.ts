import type { VarNeloBridge } from '../../../bridge/mainWindow';
import type {
  OpenedWebOverlay,
  WebLibraryItem,
  WebOverlayInputEvent,
  WebOverlayRequest,
} from '../../../bridge/media/webOverlay';
import { createStore, patch, watchFields } from '../../store';
import type { LayerCaptures, OnAir } from '../capture';
import {
  type Composition,
  designFrameFor,
  FULL_CROP,
  isNotHidden,
  mediaOwnerIdOf,
  sameCrop,
  type WebSource,
} from '../composition';
import {
  createArea,
  isCanvasOnVero,
  isHoldingWebinar,
  type Notices,
  type Store,
  type StudioState,
  watchShowStart,
} from '../runtime';
import {
  type Canvas,
  type CanvasActions,
  type CanvasChange,
  createAutomaticChanges,
  nextNumberedName,
} from '../scenes';
import { type OverlayHost, type OverlayPage, runOverlayPage } from './overlayPage';
import {
  fitPageInFrame,
  refitOverlayBox,
  urlHost,
  validateWebOverlaySettings,
  type WebOverlaySettings,
} from './overlayRules';
import { openPagePictures } from './pictures/pagePictures';
import { pagesOnAir, wantedPages } from './wantedPages';

type Given = {
  store: Store<StudioState>;
  bridge: Pick<VarNeloBridge, 'webOverlay'>;
  captures: Pick<LayerCaptures, 'attach' | 'changeTrack' | 'setResting'>;
  layers: Pick<CanvasActions, 'addWebSource' | 'changeWebSource'>;
  changeHistory: Canvas['changeHistory'];
  onAir: OnAir;
  /** The page takes over a running show. */
  hasBegun?: boolean;
  notices: Pick<Notices, 'showNoticeModal'>;
  addLog: (line: string) => void;
  openPictures?: typeof openPagePictures;
};
type Outcome = { ok: boolean; message?: string };

const FOLLOWED = [
  'webSources',
  'scenes',
  'activeScene',
  'quality',
  'studioScreenMode',
  'veroSync',
  'contributorSession',
] as const;

/** Counted from the moment when the browser has accepted the request. */
const PAINTS_WITHIN_MS = 10_000;
const NOT_PAINTED = 'The page has shown nothing for 10 seconds. Check its address and try again.';

const GONE = 'That overlay is no longer in the production.';

const newOverlayId = (): string =>
  `web-${Date.now().toString(36)}-${Math.random().toString(36).slice(2, 7).padEnd(5, '0')}`;

/** Changes the layers that show this page. */
const withPageChanged =
  (pageId: string, changeOf: (layer: WebSource, canvas: Composition) => Partial<WebSource>): CanvasChange =>
  (canvas) => {
    const isShown = (layer: WebSource) => mediaOwnerIdOf(layer) === pageId;
    if (!canvas.webSources.some(isShown)) return canvas;
    const change = (layer: WebSource) => (isShown(layer) ? { ...layer, ...changeOf(layer, canvas) } : layer);
    return { ...canvas, webSources: canvas.webSources.map(change) };
  };

/** Web pages as layers. A page runs while a layer needs it: on the canvas, in another scene or on Vero. */
export const createWebOverlays = ({
  store,
  bridge,
  captures,
  layers,
  changeHistory,
  onAir,
  hasBegun = false,
  notices,
  addLog,
  openPictures = openPagePictures,
}: Given) => {
  const host = bridge.webOverlay?.open && (bridge.webOverlay as OverlayHost);
  const { inProduction } = createAutomaticChanges({ store, changeHistory });
  const pages = new Map<string, OverlayPage>();
  /** Keyed by page, because the layers in other scenes cannot be updated. */
  const errors = new Map<string, string>();
  /** Called with a new page's first picture, or with the reason why there is none. */
  const firstPaints = new Map<string, (failure?: string) => void>();
  /**
   * The overlay in the interaction window, which stays open while other scenes come and go. Its page reacts to the mouse
   * even if it is not set to "interactive".
   */
  const interaction = createStore<{ overlay: WebSource | null }>({ overlay: null });
  let isOver = false;
  let aired = pagesOnAir(onAir.getState());
  let { sceneId: airedScene } = onAir.getState();

  const sourceOf = (id: string): WebSource | undefined =>
    store.getState().webSources.find((source) => source.id === id);
  const openPage = (request: WebOverlayRequest): Promise<OpenedWebOverlay> | undefined =>
    host?.open(request).catch(({ message }: Error) => ({ ok: false, message }));
  /**
   * The browser may need seconds to start. If the operator has cancelled or signed out by then, the page is closed
   * again. If the canvas is on Vero, the page must have painted first: the audience keeps the old picture until then.
   */
  const openWanted = async (request: WebOverlayRequest, isWanted: () => boolean) => {
    const { id } = request;
    const isSeenAtOnce = isCanvasOnVero(store.getState());
    const painted = new Promise<string | undefined>((settle) => isSeenAtOnce && firstPaints.set(id, settle));
    const opened = await openPage(request);
    const patience = () => new Promise<string>((settle) => setTimeout(settle, PAINTS_WITHIN_MS, NOT_PAINTED));
    const failure = opened?.ok && isSeenAtOnce ? await Promise.race([painted, patience()]) : undefined;
    firstPaints.delete(id);
    if (!opened?.ok || (!failure && isWanted() && !isOver)) return opened;
    void host?.close({ id });
    return failure ? { ok: false as const, message: failure } : undefined;
  };
  const findPage = (id: string): string | undefined => {
    const source = sourceOf(id);
    return source && mediaOwnerIdOf(source);
  };

  const showErrors = () => {
    for (const source of store.getState().webSources) {
      const error = errors.get(mediaOwnerIdOf(source));
      if (source.error !== error) layers.changeWebSource(source.id, { error });
    }
  };
  const noteError = (pageId: string, message: string | undefined) => {
    if (errors.get(pageId) === message) return;
    if (message) {
      errors.set(pageId, message);
      addLog(`[web-overlay] ${pageId}: ${message}`);
    } else errors.delete(pageId);
    showErrors();
  };

  /** `pictures` is the address of the page's pictures, if the host has opened the page already. */
  const run = (pageId: string, source: WebSource, pictures?: string) => {
    if (!host) return;
    const page = runOverlayPage({
      id: pageId,
      host,
      source,
      openPictures,
      addLog,
      failed: (message) => noteError(pageId, message),
      stopped: () => {
        pages.delete(pageId);
        errors.delete(pageId);
        addLog(`[web-overlay] ${pageId} closed - it is no longer in any scene`);
      },
    });
    pages.set(pageId, page);
    captures.attach(pageId, page);
    if (pictures) page.collect(pictures);
    else void page.connect();
  };

  const follow = () => {
    const state = store.getState();
    const { overlay } = interaction.getState();
    const lookedAt = overlay && mediaOwnerIdOf(overlay);
    const wanted = wantedPages(state, onAir.getState(), lookedAt);
    if (lookedAt && !wanted.has(lookedAt)) patch(interaction, { overlay: null });
    for (const [pageId, page] of wanted) {
      if (!pages.has(pageId)) run(pageId, page.source);
      const running = pages.get(pageId);
      if (!running) continue;
      running.follow(page, pageId === lookedAt);
      captures.setResting(running, !page.view);
    }
    showErrors();
  };
  let isDue = false;
  const followSoon = () => {
    if (isDue || !host) return;
    isDue = true;
    queueMicrotask(() => {
      if (isDue) follow();
      isDue = false;
    });
  };

  const pagesToReload = (): string[] =>
    onAir
      .getState()
      .composition.webSources.flatMap((source) => (source.reloadOnSceneActivation ? mediaOwnerIdOf(source) : []));
  /**
   * Runs before the picture of the new scene is described, which then waits for these pages. A page that viewers see
   * already keeps its last picture until it has painted again.
   */
  const followVero = () => {
    const [airedBefore, sceneBefore] = [aired, airedScene];
    airedScene = onAir.getState().sceneId;
    aired = pagesOnAir(onAir.getState());
    if (airedScene === sceneBefore) return;
    for (const id of pagesToReload()) {
      const page = pages.get(id);
      if (page && !airedBefore.has(id)) page.beginAnew(() => captures.changeTrack(page));
      else if (page && airedScene && sceneBefore) void host?.reload({ id });
    }
  };
  /** At the press, so that viewers never see the page as the preparation left it, and when the show reaches them. */
  const beginShow = () => {
    // The audience of a webinar is there already.
    if (!isHoldingWebinar(store.getState())) for (const id of pagesToReload()) void host?.reload({ id });
  };

  const endings = [
    watchFields(store, FOLLOWED, followSoon),
    onAir.subscribe(followVero),
    onAir.subscribe(followSoon),
    watchShowStart(store, { onPress: beginShow, onStart: beginShow }, hasBegun),
    interaction.subscribe(followSoon),
    host?.onError(({ id, message }) => {
      pages.get(id)?.settle();
      const settle = firstPaints.get(id);
      if (settle) settle(message);
      else noteError(id, message);
    }),
    host?.onPainted(({ id }) => {
      pages.get(id)?.settle();
      firstPaints.get(id)?.();
      noteError(id, undefined);
    }),
  ];
  // After a reload, Studio's page finds its overlays running. All others are closed.
  void host?.keepOnly({ ids: [...wantedPages(store.getState(), onAir.getState()).keys()] });
  followSoon();

  const addWebOverlaySource = async (
    settings: Partial<WebOverlaySettings> & { url: string },
    isWanted = () => true,
  ): Promise<Outcome> => {
    if (!host) return { ok: false, message: 'Web overlays are only available in VarNelo Studio for desktop.' };
    const { refreshSeconds = 0, interactive = false, reloadOnSceneActivation = false } = settings;
    const id = newOverlayId();
    const { activeScene: sceneId } = store.getState();
    const wanted = { width: Number(settings.width) || 0, height: Number(settings.height) || 0 };
    const opened = await openWanted({ id, url: settings.url, ...wanted, refreshSeconds, interactive }, isWanted);
    if (!opened?.ok) return { ok: false, message: opened?.message };
    const { url, width, height, pictures } = opened;
    const { webSources, orientation, activeScene: sceneNow } = store.getState();
    if (sceneNow !== sceneId) {
      void host.close({ id });
      return {
        ok: false,
        message: 'The scene changed while the overlay was loading. Add it again in the scene where you want it.',
      };
    }
    const name = settings.name?.trim() || nextNumberedName('Web Overlay', webSources);
    const page = { url, width, height, refreshSeconds, reloadOnSceneActivation, interactive };
    const box = fitPageInFrame(designFrameFor(orientation), { width, height });
    const source: WebSource = { id, name, ...page, ...box, rotation: 0, visible: true, enabled: true };
    run(id, source, pictures);
    layers.addWebSource(source);
    void host.rememberPage({ name, ...page });
    const isAsWanted = (wanted.width || width) === width && (wanted.height || height) === height;
    const instead = isAsWanted ? '' : ` - ${wanted.width}x${wanted.height} was not available`;
    addLog(`[web-overlay] ${name} added (${width}x${height})${instead} ${urlHost(url)}`);
    return { ok: true };
  };

  /** `isInAllScenes`: a new address or size also goes to the other layers that show the page. */
  const updateWebSourceSettings = async (
    id: string,
    patch: Partial<WebOverlaySettings>,
    { isWanted = (): boolean => true, isInAllScenes = false } = {},
  ): Promise<Outcome> => {
    const before = sourceOf(id);
    if (!before) return { ok: false, message: GONE };
    const { value, error } = validateWebOverlaySettings(patch);
    if (error) return { ok: false, message: error };
    const { url, width, height, refreshSeconds = 0, interactive = false } = { ...before, ...value };
    const isResized = width !== before.width || height !== before.height;
    if (!isResized && url === before.url) {
      layers.changeWebSource(id, value);
      return { ok: true };
    }
    // Vero keeps its page until the next TAKE, so a second page is opened.
    const mediaOwnerId = newOverlayId();
    const request = { id: mediaOwnerId, url, width, height, refreshSeconds, interactive };
    const opened = await openWanted(request, isWanted);
    if (!opened?.ok) return { ok: false, message: opened?.message };
    const source = sourceOf(id);
    if (!source) {
      void host?.close({ id: mediaOwnerId });
      return { ok: false, message: GONE };
    }
    const page = { url, width: opened.width, height: opened.height, mediaOwnerId };
    const changeOf = (layer: WebSource, { orientation }: Pick<Composition, 'orientation'>): Partial<WebSource> => {
      // A cropped part keeps its place.
      const isWhole = sameCrop(layer.crop, FULL_CROP);
      return { ...page, ...(isResized && isWhole && refitOverlayBox(layer, page, designFrameFor(orientation))) };
    };
    const changed = { ...value, ...changeOf(source, store.getState()) };
    run(mediaOwnerId, { ...source, ...changed }, opened.pictures);
    // No step of undo, which would bring the old page back in the open scene alone.
    if (isInAllScenes) inProduction(withPageChanged(mediaOwnerIdOf(source), changeOf));
    layers.changeWebSource(id, changed);
    return { ok: true };
  };

  return {
    interaction,
    /** True even if the overlay has been hidden on Preview since. */
    isOnVero: (id: string): boolean => {
      const { composition, outgoing } = onAir.getState();
      const shown = [composition, ...outgoing].flatMap(({ webSources }) => webSources);
      return shown.some((source) => mediaOwnerIdOf(source) === findPage(id) && isNotHidden(source));
    },
    actions: {
      addWebOverlaySource,
      updateWebSourceSettings,
      reloadWebSource: (id: string) => {
        const pageId = findPage(id);
        if (pageId) void host?.reload({ id: pageId });
      },
      /** Goes to the page itself, which may have left the canvas while a mouse button is held down. */
      sendWebOverlayInput: (pageId: string, events: WebOverlayInputEvent[]) => {
        if (events.length > 0) host?.sendInput({ id: pageId, events });
      },
      interactWithWebOverlay: (id: string) => patch(interaction, { overlay: sourceOf(id) ?? null }),
      endWebOverlayInteraction: () => patch(interaction, { overlay: null }),
      /** Adds an overlay that shows the page of another one. Returns false if the canvas shows that page already. */
      addWebOverlayCopy: (copied: WebSource): boolean => {
        const mediaOwnerId = mediaOwnerIdOf(copied);
        if (store.getState().webSources.some((source) => mediaOwnerIdOf(source) === mediaOwnerId)) return false;
        layers.addWebSource({ ...copied, id: newOverlayId(), mediaOwnerId, locked: false });
        return true;
      },
      openWebOverlayInBrowser: async (id: string): Promise<Outcome> => {
        const source = sourceOf(id);
        if (!source) return { ok: false, message: GONE };
        if (!host) return { ok: false, message: 'Opening a browser is only available in VarNelo Studio for desktop.' };
        const opened = await host.openExternal({ url: source.url });
        const reason = opened.ok ? '' : opened.message || 'the browser could not be opened';
        if (reason) {
          addLog(`[web-overlay] ${source.name}: ${reason}`);
          notices.showNoticeModal({ title: 'The page was not opened', text: `“${source.name}”: ${reason}` });
        }
        return opened;
      },
      listWebLibrary: async (): Promise<{ ok: boolean; items: WebLibraryItem[] }> =>
        (await host?.listLibrary().catch(() => undefined)) ?? { ok: false, items: [] },
      forgetWebPage: async (url: string): Promise<{ ok: boolean }> =>
        (await host?.forgetPage({ url }).catch(() => undefined)) ?? { ok: false },
    },
    dispose: () => {
      isOver = true;
      isDue = false;
      for (const end of endings) end?.();
      // This also closes a page that is still being opened.
      void host?.keepOnly({ ids: [] });
    },
  };
};
export type WebOverlays = ReturnType<typeof createWebOverlays>;
export const useWebOverlays = createArea<WebOverlays>('webOverlays');
