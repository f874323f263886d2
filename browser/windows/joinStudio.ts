import './window.css';
import { takeOverBridge } from '../../host/bridgeScripts/openersBridge';
import { version } from '../../package.json';
import { STUDIO_IS_BACK, type StudioPage } from './studioPage';

const join = () => (window.opener as StudioPage | null)?.varneloJoinStudio?.(window, version);

takeOverBridge();
if (join() === false) {
  const [what, next] = document.querySelectorAll('#ended p');
  if (what) what.textContent = 'VarNelo Studio has been updated.';
  if (next) next.textContent = 'Reload Studio, then open this window again.';
}
/** This window survives a reload of the page that opened it, and works with the next one. */
new BroadcastChannel(STUDIO_IS_BACK).onmessage = () => {
  if (join() === false) location.reload();
};
