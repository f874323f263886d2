import { type BrowserSlot, CancelledLoginError, createBrowserSlot } from '../../host/oauth/browserSlot';

const FEATURES = 'popup=yes,width=560,height=760,resizable=yes,scrollbars=yes';

export type Popup = Pick<Window, 'closed' | 'close'> & { location: Pick<Location, 'replace'> };
export type OpenPopup = (name: string) => Popup | null;
export const openPopup: OpenPopup = (name) => window.open('about:blank', name, FEATURES);

/**
 * Each attempt has one pop-up, for all of its pages. The browser lets it open only while the press that has begun the
 * attempt still counts, so it is there before anybody knows what it will show.
 */
export const createPopupSlot = (open: OpenPopup) => {
  const slot = createBrowserSlot();
  const popups = new WeakMap<AbortSignal, { popup: Popup; hasNavigated: boolean }>();

  const hold: BrowserSlot['hold'] = (attempt) =>
    slot.hold(async (signal) => {
      const popup = open(`varnelo-studio-oauth-${Date.now()}`);
      if (!popup)
        throw new Error('The authorization popup was blocked. Allow popups for VarNelo Studio and try again.');
      popups.set(signal, { popup, hasNavigated: false });
      const close = () => popup.close();
      signal.addEventListener('abort', close);
      return attempt(signal).finally(close);
    });

  return {
    slot: { ...slot, hold },
    /** Gives the window that shows the page. Many a provider hides that it is still open, so only the first can tell. */
    show: (signal: AbortSignal, address: string): Popup => {
      const opened = popups.get(signal);
      if (!opened || (opened.popup.closed && !opened.hasNavigated)) throw new CancelledLoginError();
      opened.hasNavigated = true;
      opened.popup.location.replace(address);
      return opened.popup;
    },
  };
};
