import '../look/index.css';
import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import { shareStorageOfOpener } from '../config/accountStorage';
import { StudioWindow } from '../studio/workspace';
import { installPageBehaviour } from '../ui';

shareStorageOfOpener();
installPageBehaviour();

const element = document.getElementById('root');
if (!element) throw new Error('Detached Studio window root was not found.');
const root = createRoot(element);
const asked = new URLSearchParams(location.search);
// At once, so that the window has its content when it appears.
flushSync(() => root.render(<StudioWindow studio={window.opener?.varneloStudio} surface={asked.get('surface')} />));
window.varnelo?.windows?.ready?.(asked.get('id') ?? '');
// The production outlives this window, and must not go on drawing for it.
window.addEventListener('pagehide', () => root.unmount());
