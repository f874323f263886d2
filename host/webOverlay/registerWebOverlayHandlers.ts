/*
 * Connects the web overlay channels of the bridge to two parts: the host that keeps overlay pages
 * running, and the library of recently used pages. Requests go from the bridge to one of the two,
 * and their results go back as the answer. News about painted or failed pages takes the other
 * direction, as events pushed to the main window. The two parts share no state here, so opening an
 * overlay does not put it in the library.
 */
import type { Result } from '../../bridge/declaration';
import { normalizeWebOverlayUrl } from '../../bridge/media/webOverlayRules';
import { createWebPages } from '../../shell/index';
import type { Shared } from '../shared';
import { createWebLibrary } from './webLibrary';
import { createWebOverlayHost } from './webOverlayHost';

type Given = Pick<Shared, 'bridge' | 'mainWindow' | 'origin' | 'studioFiles' | 'log'> & {
  /**
   * Resolves to false if no browser could be opened.
   */
  openExternal: (address: string) => Promise<boolean>;
};

/** Handles web overlays, and the list of recently used ones. */
export const registerWebOverlayHandlers = ({ bridge, mainWindow, origin, openExternal, ...given }: Given) => {
  const library = createWebLibrary({ file: given.studioFiles.webLibraryFile });
  const overlays = createWebOverlayHost({
    origin,
    openPages: createWebPages,
    onPainted: (id) => mainWindow.push(bridge.eventChannel('webOverlay', 'onPainted'), { id }),
    // A failure is reported twice, to the log and to the main window, with the same message. That
    // message must not contain the full address of the page.
    onError: (id, message) => {
      given.log.warn('web-overlay', `overlay ${id}: ${message}`);
      mainWindow.push(bridge.eventChannel('webOverlay', 'onError'), { id, message });
    },
  });

  bridge.answer('webOverlay', 'open', overlays.open);
  bridge.answer('webOverlay', 'reload', ({ id }) => overlays.reload(id));
  bridge.answer('webOverlay', 'setRefresh', ({ id, refreshSeconds }) => overlays.setRefresh(id, refreshSeconds));
  bridge.answer('webOverlay', 'setInteractive', ({ id, interactive }) => overlays.setInteractive(id, interactive));
  bridge.answer('webOverlay', 'close', ({ id }) => overlays.close(id));
  bridge.answer('webOverlay', 'keepOnly', ({ ids }) => overlays.keepOnly(ids));
  bridge.receive('webOverlay', 'sendInput', ({ id, events }) => overlays.sendInput(id, events));
  bridge.answer('webOverlay', 'openExternal', async ({ url }): Promise<Result<{ url: string }>> => {
    const address = normalizeWebOverlayUrl(url);
    if (!address.ok) return address;
    if (await openExternal(address.url)) return address;
    return { ok: false, message: 'That address could not be opened in a browser.' };
  });

  bridge.answer('webOverlay', 'listLibrary', () => ({ ok: true as const, items: library.list() }));
  // `ok` is false if the address is not a web address. Nothing is stored or removed then.
  bridge.answer('webOverlay', 'rememberPage', (page) => ({ ok: library.remember(page) }));
  bridge.answer('webOverlay', 'forgetPage', ({ url }) => ({ ok: library.forget(url) }));

  // Handed to the caller instead of being run here, because the overlays must keep running until
  // the program ends.
  return { releases: { webOverlays: overlays.closeAll } };
};
