import '../look/index.css';
import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import { shareStorageOfOpener } from '../config/accountStorage';
import { onStudioRequest } from '../config/windowEvents';
import { StudioWindow, titleOfWindow } from '../studio/workspace';
import { installPageBehaviour } from '../ui';

shareStorageOfOpener();
installPageBehaviour();

const element = document.getElementById('root');
if (!element) throw new Error('Detached Studio window root was not found.');
const asked = new URLSearchParams(location.search);
const id = asked.get('id') ?? '';
const surface = asked.get('surface');
document.title = titleOfWindow(surface);

const root = createRoot(element);
let studio: Window['varneloStudio'];
const show = (next: typeof studio) => {
  studio = next;
  // Renders synchronously, so that the window has its content when it appears.
  flushSync(() => root.render(<StudioWindow id={id} surface={surface} studio={studio} />));
};
const showOpener = () => show(window.opener?.varneloStudio);
showOpener();
// A window that appears before its first paint can flash white, even on a projector.
new PerformanceObserver((_paints, observer) => {
  observer.disconnect();
  window.varnelo?.windows?.ready?.(id);
}).observe({ type: 'paint', buffered: true });
onStudioRequest('varnelo:studio-left', () => show(undefined));
onStudioRequest('varnelo:studio-back', showOpener);
window.addEventListener('pagehide', () => {
  // Ends a drag or an edit in this window. The faders listen in the Studio's page.
  studio?.dispatch('pointercancel', undefined);
  if (document.activeElement instanceof HTMLElement) document.activeElement.blur();
  // The Studio stays open, and must not keep rendering for this window.
  root.unmount();
});
