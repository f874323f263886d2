import type { PageConfiguration, PageTransport } from '../pages/messages';
import { turnOffBrowserBehaviour } from './browserBehaviour';
import { connectToHost } from './transport';

type Navigation = EventTarget & {
  addEventListener: (name: 'navigate', listener: (event: NavigateEvent) => void) => void;
};
type NavigateEvent = Event & { downloadRequest: string | null; destination: { sameDocument: boolean } };

/** Every close of the window becomes a question that the host answers. Navigating to another document does not. */
const askBeforeClosing = () => {
  let leaving = false;
  (window as unknown as { navigation?: Navigation }).navigation?.addEventListener('navigate', (event) => {
    if (!event.destination.sameDocument && event.downloadRequest === null) leaving = true;
  });
  window.addEventListener('beforeunload', (event) => {
    if (!leaving) event.preventDefault();
    leaving = false;
  });
};

/** Runs before any code of the page, in every document that the window shows. */
export const start = (
  { origin, socketAddress, asksBeforeClosing, bridge }: PageConfiguration,
  installBridge?: (transport: PageTransport, configuration: unknown) => void,
): void => {
  if (window.top !== window) return;
  if (asksBeforeClosing) askBeforeClosing();
  if (location.origin !== origin) return;
  const socket = connectToHost(socketAddress);
  turnOffBrowserBehaviour(socket.askForWindow);
  installBridge?.(socket, bridge);
};
