import './window.css';
import { takeOverBridge } from '../../host/bridgeScripts/openersBridge';
import { STUDIO_IS_BACK, type StudioPage } from './studioPage';

takeOverBridge();
/** The window outlives a reload of the page that has opened it, and works with the next one. */
new BroadcastChannel(STUDIO_IS_BACK).onmessage = () =>
  (window.opener as StudioPage | null)?.varneloJoinStudio?.(window);
