import { type BrowserSlot, CancelledLoginError, createBrowserSlot } from '../../host/oauth/browserSlot';

const FEATURES = 'popup=yes,width=560,height=760,resizable=yes,scrollbars=yes';

export type Popup = Pick<Window, 'closed' | 'close'> & { location: Pick<Location, 'replace'> };
export type OpenPopup = (name: string) => Popup | null;
export const openPopup: OpenPopup = (name) => window.open('about:blank', name, FEATURES);

/**
 * Each attempt has one pop-up for all of its pages. The browser allows it only right after the operator's press, so it
 * opens before its address is known.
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
    /** Shows a page in the pop-up. Many providers hide whether it is still open, so only the first page can tell. */
    show: (signal: AbortSignal, address: string): Popup => {
      const opened = popups.get(signal);
      if (!opened || (opened.popup.closed && !opened.hasNavigated)) throw new CancelledLoginError();
      opened.hasNavigated = true;
      opened.popup.location.replace(address);
      return opened.popup;
    },
  };
};
