import './window.css';
import { takeOverBridge } from '../../host/bridgeScripts/openersBridge';
import { version } from '../../package.json';
import { STUDIO_IS_BACK, type StudioPage } from './studioPage';

const join = () => (window.opener as StudioPage | null)?.varneloJoinStudio?.(window, version);

takeOverBridge();
join();
/** The window outlives a reload of the page that has opened it, and works with the next one. */
new BroadcastChannel(STUDIO_IS_BACK).onmessage = () => {
  if (join() === false) location.reload();
};
