/*
 * Joins the route tables of the media resources into one, and pairs it with the version check for
 * calls. The tables merge by method and path, so if two held the same key, the later one would win
 * silently.
 */
import { checkVersion } from '../http/contract';
import type { Call, Routes } from '../http/routes';
import { activeBroadcastRoutes } from './activeBroadcast';
import { ownerIngestRoutes } from './ownerIngest';
import { rtmpInputRoutes } from './rtmpInput';
import type { MediaServices } from './services';
import { signallingRoutes } from './signalling';
import { watchPageRoutes } from './watchPage';

export const createMediaApi = (services: MediaServices) => {
  const routes: Routes = {
    ...ownerIngestRoutes(services),
    ...activeBroadcastRoutes(services),
    ...rtmpInputRoutes(services),
    ...signallingRoutes(services),
    ...watchPageRoutes,
  };
  // A browser that opens a page sends no version.
  const checkCall = (call: Call): void => {
    // Paths have no leading slash here: "watch/abc" skips the check, "webrtc/whep/abc" does not.
    if (!call.path.startsWith('watch/')) checkVersion(call);
  };
  return { routes, checkCall };
};
