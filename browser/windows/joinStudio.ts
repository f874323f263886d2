import './window.css';
import { takeOverBridge } from '../../host/bridgeScripts/openersBridge';
import { version } from '../../package.json';
import { STUDIO_IS_BACK, type StudioPage } from './studioPage';

const join = () => (window.opener as StudioPage | null)?.varneloJoinStudio?.(window, version);

takeOverBridge();
if (join() === false) {
  const [what, next] = document.querySelectorAll('#ended p');
  if (what) what.textContent = 'A new version of VarNelo Studio is online.';
  if (next) next.textContent = 'Load Studio again to open windows.';
}
/** The window outlives a reload of the page that has opened it, and works with the next one. */
new BroadcastChannel(STUDIO_IS_BACK).onmessage = () => {
  if (join() === false) location.reload();
};
