/*
 * Checks when overlay pages open, reload, pause and close as Preview, Vero and the scenes change.
 * `productionWith` joins the store, canvas, captures and overlays to a fake host that writes down
 * what it is asked to do. A test changes the state through actions or the store, calls `take` to
 * put it on air, and compares the list from `happened`. That call empties the list, so leaving one
 * out moves its events into the next expectation.
 */
import { expect, test, vi } from 'vitest';
import type { WebOverlayRequest } from '../../../bridge/media/webOverlay';
import { createStore } from '../../store';
import { createLayerCaptures, heldLayerIds } from '../capture';
import { type Composition, cloneComposition, emptyComposition } from '../composition';
import type { StudioState } from '../runtime';
import { canvasesOf, createCanvas, createCanvasPreviews } from '../scenes';
import { createDefaultStudioState } from '../studioState';
import { createWebOverlays } from './createWebOverlays';

/**
 * A real pause of 5 ms, in which pending promises and short timers can finish before the events
 * are read.
 */
const soon = () => new Promise((goOn) => setTimeout(goOn, 5));

/** A production with overlay pages, but without a browser. */
const productionWith = (fields: Partial<StudioState> = {}) => {
  const store = createStore<StudioState>({ ...createDefaultStudioState(null), ...fields });
  // Nothing is on air at first. Until `take` is called, pages are held by the Studio state alone.
  const onAir = createStore({
    composition: emptyComposition(store.getState()),
    outgoing: [] as Composition[],
    sceneId: '',
  });
  const done: string[] = [];
  const looks: Record<string, string> = {};
  // Does nothing until `createWebOverlays` registers its listener through `onError`. `fail` looks
  // the variable up when it is called, so it reaches that listener.
  let tellError = (_error: { id: string; message: string }) => {};
  let tellPainted = (_page: { id: string }) => {};
  const host = {
    // Remembers the address under the page's id, because later calls bring just the id while the
    // expectations name addresses. An entry stays after `close`, so the log can still name the
    // page.
    open: async ({ id, url, width, height }: WebOverlayRequest) => {
      done.push(`open ${url}`);
      addresses.set(id, url);
      return { ok: true as const, id, url, width: width || 1920, height: height || 1080, pictures: id };
    },
    close: async ({ id }: { id: string }) => void done.push(`close ${addresses.get(id)}`),
    reload: async ({ id }: { id: string }) => void done.push(`reload ${addresses.get(id)}`),
    setInteractive: async ({ interactive }: { interactive: boolean }) => void done.push(`interactive ${interactive}`),
    setRefresh: async ({ refreshSeconds }: { refreshSeconds: number }) => void done.push(`refresh ${refreshSeconds}`),
    sendInput: ({ id, events }: { id: string; events: { type: string }[] }) =>
      void done.push(`${events.map(({ type }) => type)} in ${addresses.get(id)}`),
    keepOnly: async () => {},
    rememberPage: async () => {},
    onError: (listener: typeof tellError) => {
      tellError = listener;
    },
    onPainted: (listener: typeof tellPainted) => {
      tellPainted = listener;
    },
  };
  const addresses = new Map<string, string>();
  const resting = new Set<unknown>();
  const setResting = (track: MediaStreamTrack, isResting: boolean) => void resting[isResting ? 'add' : 'delete'](track);
  const shown: Record<string, unknown> = {};
  const setTrack = (id: string, track: unknown) => {
    shown[id] = track;
  };
  const captures = createLayerCaptures({ setTrack, setResting });
  // Lets go of captures that neither the Studio state nor the air needs. This is what leads to the
  // "close" events, so it must run before the list is read.
  const keepHeld = () => captures.keepOnly(heldLayerIds(store.getState(), onAir.getState()));
  const previews = createCanvasPreviews(new EventTarget() as Window);
  const canvas = createCanvas({ store, previews, captures: {} as never, addLog: () => {}, isEditingText: () => false });
  const layers = canvas.actions;
  const overlays = createWebOverlays({
    store,
    captures,
    layers,
    changeHistory: canvas.changeHistory,
    onAir,
    notices: { showNoticeModal: () => {} },
    addLog: () => {},
    bridge: { webOverlay: host as never },
    openPictures: ({ url }) => {
      // A plain object plays the track. It starts empty and awaited, so a test can tell a new
      // track from one that already has pictures.
      const track = { url, isFilled: false, isAwaited: true };
      looks[url] ??= 'unseen';
      return {
        stream: { getVideoTracks: () => [track] } as unknown as MediaStream,
        // Called when the overlay code takes up the page's pictures. After a reload that happens
        // on painting or when the wait runs out, so `isFilled` shows whether this has happened
        // yet.
        collect: () => {
          track.isFilled = true;
        },
        endWaiting: () => {
          track.isAwaited = false;
        },
        look: (view) => {
          looks[url] = view ? `${view.width}x${view.height} at ${view.fps}` : 'unseen';
        },
        stop: () => {},
      };
    },
  });
  return {
    store,
    layers,
    done,
    looks,
    shown,
    resting,
    actions: overlays.actions,
    interaction: overlays.interaction,
    dispose: overlays.dispose,
    fail: (message: string) => tellError({ id: [...addresses.keys()].at(-1) ?? '', message }),
    paint: (id = [...addresses.keys()].at(-1) ?? '') => tellPainted({ id }),
    // Puts a clone of the current canvas on air, so that later edits on Preview do not change it.
    // `outgoing` is empty: the composition before it is let go at once, without a transition that
    // would still hold its pages.
    take: () => {
      const { activeScene: sceneId } = store.getState();
      onAir.update(() => ({ composition: cloneComposition(store.getState()), outgoing: [], sceneId }));
      keepHeld();
    },
    /** The events since the last call. */
    happened: async () => {
      // The order matters: first the captures that are no longer needed go, then the pause lets
      // the host calls arrive, and `splice(0)` returns the list and empties it.
      keepHeld();
      await soon();
      return done.splice(0);
    },
  };
};

test('Vero keeps its page until the TAKE, whatever happens to it on Preview', async () => {
  const { actions, layers, store, take, happened } = productionWith();
  await actions.addWebOverlaySource({ url: 'one' });
  take();
  expect(await happened()).toEqual(['open one']);

  // The layer keeps this id when its address changes, so the same id still serves to remove it
  // further down.
  const id = store.getState().webSources[0]?.id ?? '';
  await actions.updateWebSourceSettings(id, { url: 'https://two.test' });
  // The new page opens beside the old one. There is no "close one" yet, because Vero still shows
  // that page until the next TAKE.
  expect(await happened()).toEqual(['open https://two.test/']);
  take();
  expect(await happened()).toEqual(['close one']);
  layers.removeWebSource(id);
  expect(await happened()).toEqual([]);
  take();
  expect(await happened()).toEqual(['close https://two.test/']);
});

test('a new address goes to all scenes with that page if the operator wants it, and undo leaves it', async () => {
  const { actions, layers, store, take, happened } = productionWith();
  layers.createScene('First half');
  await actions.addWebOverlaySource({ url: 'one' });
  layers.duplicateScene(store.getState().activeScene);
  take();
  const id = store.getState().webSources[0]?.id ?? '';
  const addresses = () => canvasesOf(store.getState()).map(({ webSources }) => webSources[0]?.url);
  await happened();
  // Both scenes get the address but share one page, so a single "open" is expected.
  await actions.updateWebSourceSettings(id, { url: 'https://two.test' }, { isInAllScenes: true });
  expect([addresses(), await happened()]).toEqual([
    ['https://two.test/', 'https://two.test/'],
    ['open https://two.test/'],
  ]);
  layers.undoCanvas();
  expect(addresses()).toEqual(['https://two.test/', 'https://two.test/']);
  take();
  expect(await happened()).toEqual(['close one']);
  // Without `isInAllScenes`, just one of the two scenes changes.
  await actions.updateWebSourceSettings(id, { url: 'https://three.test' });
  expect(addresses()).toEqual(['https://three.test/', 'https://two.test/']);
});

test.each(['cancels', 'signs out'])(
  'who %s while the browser starts gets no overlay, and no page runs on',
  async (how) => {
    const { actions, store, dispose, happened } = productionWith();
    let isWanted = true;
    // Not awaited here, because the cancelling or signing out must come while the page is still
    // being opened. The callback lets the action ask again afterwards whether the overlay is
    // wanted. The page has been opened by then and must be closed.
    const adding = actions.addWebOverlaySource({ url: 'one' }, () => isWanted);
    if (how === 'cancels') isWanted = false;
    else dispose();
    expect(await adding).toMatchObject({ ok: false });
    expect([store.getState().webSources, await happened()]).toEqual([[], ['open one', 'close one']]);
  },
);

test.each<[string, Partial<StudioState>]>([
  ['one screen', { studioScreenMode: 'single' }],
  ['Vero Mode', { veroSync: true }],
])(
  'on %s a page appears on the canvas once it has painted, and the one before it stays until then',
  async (_where, mode) => {
    const { actions, store, fail, paint, happened } = productionWith(mode);
    const addresses = () => store.getState().webSources.map(({ url }) => url);
    // In these modes the action stays pending until the page paints. The test therefore keeps the
    // promise, checks that the canvas is still empty, and awaits it after `paint`.
    const adding = actions.addWebOverlaySource({ url: 'one' });
    await happened();
    expect(addresses()).toEqual([]);
    paint();
    expect([await adding, addresses()]).toEqual([{ ok: true }, ['one']]);

    const id = store.getState().webSources[0]?.id ?? '';
    const changing = actions.updateWebSourceSettings(id, { url: 'https://wrong.test' });
    await happened();
    // Goes to the page opened last, which is the new one. The change fails with that message, the
    // old address stays on the canvas, and the new page alone is closed.
    fail('the server is down');
    expect(await changing).toEqual({ ok: false, message: 'the server is down' });
    expect([addresses(), await happened()]).toEqual([['one'], ['close https://wrong.test/']]);
  },
);

/**
 * The id is also the address, so events such as "reload both" name the layer directly.
 */
const overlay = (id: string, fields = {}) => ({
  id,
  name: id,
  url: id,
  width: 1920,
  height: 1080,
  visible: true,
  enabled: true,
  x: 0,
  y: 0,
  w: 240,
  h: 135,
  reloadOnSceneActivation: true,
  ...fields,
});
const sceneWith = (state: StudioState, id: string, webSources: ReturnType<typeof overlay>[]) => ({
  id,
  name: id,
  createdAt: 0,
  updatedAt: 0,
  composition: { ...emptyComposition(state), webSources },
});

test('a page that reloads with its scene begins anew on Vero, not on Preview, and shows nothing of before', async () => {
  const state = createDefaultStudioState(null);
  // Four cases: `both` is visible in the two scenes, `hidden` becomes visible in the second,
  // `next` exists just there, and `runs on` must not reload.
  const scenes = [
    sceneWith(state, 'a', [overlay('both'), overlay('hidden', { visible: false })]),
    sceneWith(state, 'b', [
      ...['both', 'hidden', 'next'].map((id) => overlay(id)),
      overlay('runs on', { reloadOnSceneActivation: false }),
    ]),
  ];
  // The canvas in use is kept apart from the saved scenes, so its overlays are passed as well as
  // the scene's id.
  const { store, take, looks, shown, paint, happened } = productionWith({
    scenes,
    activeScene: 'a',
    webSources: scenes[0]?.composition.webSources ?? [],
  });
  take();
  // Pages of the other scene are opened too, although nobody looks at them yet.
  expect(await happened()).toEqual(['open both', 'open hidden', 'open next', 'open runs on']);
  expect(looks).toMatchObject({ both: '480x270 at 30', next: 'unseen' });
  store.update((before) => ({ ...before, veroSync: true }));
  // One press would put it on air now.
  expect([await happened(), looks.next]).toEqual([[], '480x270 at 2']);

  store.update((before) => ({ ...before, activeScene: 'b', webSources: scenes[1]?.composition.webSources ?? [] }));
  // Choosing the scene on Preview raises `next` from 2 to 30 pictures a second but reloads
  // nothing. The reloads come with the TAKE.
  expect([await happened(), looks.next]).toEqual([[], '480x270 at 30']);
  take();
  const isFilled = () => ['both', 'hidden', 'next'].map((id) => (shown[id] as { isFilled: boolean }).isFilled);
  // `both` was visible in the scene before and keeps a filled track, although it reloads too. The
  // other two get empty tracks, so no old picture of them appears.
  expect(isFilled()).toEqual([true, false, false]);
  expect(await happened()).toEqual(['reload both', 'reload hidden', 'reload next']);
  paint('next');
  expect(isFilled()).toEqual([true, false, true]);
  // A page that paints nothing does not hold up its scene.
  expect(shown.hidden).toMatchObject({ isAwaited: true });
  // `hidden` never paints. Its old picture returns after 1000 ms and the waiting ends after 1250
  // ms, so a limit of 2000 ms leaves room for both.
  await vi.waitFor(() => expect(shown.hidden).toMatchObject({ isFilled: true, isAwaited: false }), 2000);
  take();
  expect(await happened()).toEqual([]);
});

test.each<[string, Partial<StudioState>, number]>([
  ['begins anew at GO VERO, and when the show reaches its viewers', {}, 2],
  [
    'runs on in a webinar, whose audience is there already',
    { system: 'varbinar', remoteProduction: { webinar: { state: 'open' } } as StudioState['remoteProduction'] },
    0,
  ],
])('a page on Vero that reloads with its scene %s', async (_what, fields, times) => {
  const { store, take, happened } = productionWith({ ...fields, activeScene: 'a', webSources: [overlay('timer')] });
  take();
  // Drops the opening of the page, so that the reloads below are counted alone.
  await happened();
  const then = async (next: Partial<StudioState>) => {
    store.update((before) => ({ ...before, ...next }));
    return happened();
  };
  // Each step is awaited before the next begins, so the changes arrive in this order. The test
  // checks the total over the three steps, not which of them caused a reload.
  const events = [
    await then({ isStartingVero: true }),
    await then({ isStartingVero: false, isVero: true }),
    await then({ receivedDestinationIds: ['one'] }),
  ];
  expect(events.flat()).toEqual(Array(times).fill('reload timer'));
});

test('"Interact" and a held mouse button stay with their page in other scenes, until it ends', async () => {
  const state = createDefaultStudioState(null);
  const page = overlay('page', { reloadOnSceneActivation: false });
  const scenes = [sceneWith(state, 'a', [page]), sceneWith(state, 'b', [])];
  const { store, actions, interaction, looks, happened } = productionWith({
    scenes,
    activeScene: 'a',
    webSources: [page],
  });
  await happened();
  actions.interactWithWebOverlay('page');
  actions.sendWebOverlayInput('page', [{ type: 'mouseDown', x: 1, y: 1, modifiers: [] }]);
  // The new scene lacks the page, and nothing is on air. The page lives on because scene `a` still
  // holds it, and the interaction keeps its full view of 1920x1080.
  store.update((before) => ({ ...before, activeScene: 'b', webSources: [] }));
  await happened();
  actions.sendWebOverlayInput('page', [{ type: 'mouseUp', x: 1, y: 1, modifiers: [] }]);
  expect([await happened(), looks.page]).toEqual([['mouseUp in page'], '1920x1080 at 30']);
  // Removes scene `a`, the last one with the page. That closes the page and clears the
  // interaction.
  store.update((before) => ({ ...before, scenes: before.scenes.slice(1) }));
  expect([await happened(), interaction.getState().overlay]).toEqual([['close page'], null]);
});

test('a copied overlay is the same page in another scene, and is refused where that page stands already', async () => {
  const { store, actions, layers, happened } = productionWith();
  await actions.addWebOverlaySource({ url: 'score' });
  const [score] = store.getState().webSources;
  if (!score) throw new Error('There is no overlay.');
  expect(actions.addWebOverlayCopy(score)).toBe(false);
  layers.createScene('Replay');
  layers.createScene('Break');
  expect(actions.addWebOverlayCopy({ ...score, visible: false, locked: true })).toBe(true);
  // The copy points to the first overlay as the owner of its page, which is why "open score"
  // appears once. It takes over `visible` but not `locked`.
  expect(store.getState().webSources).toMatchObject([{ mediaOwnerId: score.id, visible: false, locked: false }]);
  expect(await happened()).toEqual(['open score']);
});

test('a hidden page pauses its track, so that it does not come back with an old picture', async () => {
  const { actions, layers, store, resting, happened } = productionWith();
  await actions.addWebOverlaySource({ url: 'score' });
  const toggle = async () => {
    layers.toggleWebSource(store.getState().webSources[0]?.id ?? '');
    await happened();
    return [...resting];
  };
  // The first toggle hides the page and puts its track to rest. The second shows it again, which
  // must leave the set empty.
  expect([await toggle(), await toggle()]).toMatchObject([[{ url: 'score' }], []]);
});

test('an overlay shows the error of its page until the page has painted', async () => {
  const { actions, store, fail, paint } = productionWith();
  await actions.addWebOverlaySource({ url: 'one' });
  // A function, because each check must read the state anew after `fail` or `paint`.
  const error = () => store.getState().webSources[0]?.error;
  fail('the server is down');
  expect(error()).toBe('the server is down');
  paint();
  expect(error()).toBeUndefined();
});

test('a page is interactive while the interaction window shows it, and then follows its own setting again', async () => {
  const { actions, store, happened } = productionWith();
  await actions.addWebOverlaySource({ url: 'one' });
  const id = store.getState().webSources[0]?.id ?? '';
  await happened();
  actions.interactWithWebOverlay(id);
  expect(await happened()).toEqual(['interactive true']);
  // The page is interactive if the window shows it or its own setting says so. Here both become
  // true, then the setting alone remains, so the host hears nothing. Switching the setting off at
  // last gives "interactive false".
  await actions.updateWebSourceSettings(id, { interactive: true });
  actions.endWebOverlayInteraction();
  expect(await happened()).toEqual([]);
  await actions.updateWebSourceSettings(id, { interactive: false });
  expect(await happened()).toEqual(['interactive false']);
});
