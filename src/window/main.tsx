import '../look/index.css';
import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import { shareStorageOfOpener } from '../config/accountStorage';
import { StudioWindow, titleOfWindow } from '../studio/workspace';
import { installPageBehaviour } from '../ui';

shareStorageOfOpener();
installPageBehaviour();

const element = document.getElementById('root');
if (!element) throw new Error('Detached Studio window root was not found.');
const asked = new URLSearchParams(location.search);
const [id, surface] = [asked.get('id') ?? '', asked.get('surface')];
document.title = titleOfWindow(surface);

const studio = window.opener?.varneloStudio as Window['varneloStudio'];

const root = createRoot(element);
// At once, so that the window has its content when it appears.
flushSync(() => root.render(<StudioWindow id={id} surface={surface} studio={studio} />));
window.varnelo?.windows?.ready?.(id);
window.addEventListener('pagehide', () => {
  // What a hand holds or types here ends as if it had let go. Faders listen in the Studio's page.
  studio?.dispatch('pointercancel', undefined);
  if (document.activeElement instanceof HTMLElement) document.activeElement.blur();
  // The production outlives this window, and must not go on drawing for it.
  root.unmount();
});
