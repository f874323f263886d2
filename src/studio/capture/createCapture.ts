/*
 * Joins devices, cameras, screens and their recovery into one unit, and keeps the running captures
 * in step with the layers. Changes of the layers, the scenes or what is on air are gathered, and
 * one pass in a microtask then drops captures that nothing holds and lets cameras and screens
 * follow. The parts share the store and one relink object. Whoever creates this must call
 * `dispose`, which ends the watching and every capture.
 */
import type { VarNeloBridge } from '../../../bridge/mainWindow';
import { watchFields } from '../../store';
import type { Feeds } from '../feeds';
import { createArea, type Notices, type Store, type StudioState } from '../runtime';
import type { CanvasActions } from '../scenes';
import { createCameras } from './cameras/createCameras';
import { createDevices } from './devices/createDevices';
import { createDeviceRecovery } from './devices/deviceRecovery';
import { type ChangeOnAir, heldLayerIds, type OnAir } from './heldLayers';
import type { LayerCaptures } from './layerCaptures';
import { createRelink } from './relink';
import { createScreenRestore } from './restore/restoreScreens';
import { createScreens } from './screens/createScreens';
import type { DisplayOpeners } from './screens/shareStart';

type Given = {
  store: Store<StudioState>;
  bridge: VarNeloBridge;
  page: Window;
  captures: LayerCaptures;
  layers: CanvasActions;
  onAir: OnAir;
  changeOnAir: ChangeOnAir;
  notices: Notices;
  heldFrame: Feeds['heldFrame'];
  isSaturated: () => boolean;
  isTakingOver?: boolean;
  addLog: (line: string) => void;
  openers?: DisplayOpeners;
};

/**
 * Manages the devices of this computer, and the cameras and screens that layers show. A capture runs while a layer uses
 * it.
 */
export const createCapture = (given: Given) => {
  const { store, bridge, page, captures, onAir } = given;
  const { mediaDevices } = page.navigator;
  // Made first, because cameras, screens and the restoring of screens must share the same waiting
  // slots. Devices and recovery likewise come before the cameras that use them.
  const relink = createRelink(given);
  const devices = createDevices({ ...given, navigator: page.navigator, host: bridge.devices });
  const recovery = createDeviceRecovery({ ...given, host: bridge.devices });
  const cameras = createCameras({ ...given, mediaDevices, hostLog: bridge.logs, devices, recovery, relink });
  const screens = createScreens({ ...given, relink });
  const screenRestore = createScreenRestore({ ...given, screens, relink });

  let isDue = false;
  const followLayers = () => {
    // Three changes in a row queue three microtasks. The first does the work and clears the flag,
    // and the other two stop here.
    if (!isDue) return;
    isDue = false;
    // Takes in both the edited state and what is on air, so a layer removed from the canvas keeps
    // its capture while it is still on air.
    captures.keepOnly(heldLayerIds(store.getState(), onAir.getState()));
    cameras.followLayers();
    screens.followLayers();
    // In a browser only the operator can choose a screen.
    if (bridge.desktop) void screenRestore.restoreSavedScreens();
  };
  // One operation may change the state several times, first the layer and then its capture. Only the result counts.
  const followSoon = () => {
    isDue = true;
    queueMicrotask(followLayers);
  };
  const endings = [
    watchFields(store, ['cameraSources', 'screenShares', 'webSources', 'scenes', 'activeScene'], followSoon),
    onAir.subscribe(followSoon),
  ];
  // The layers already in the state at the start cause no change, so they need a first pass.
  followSoon();
  // In a browser, nothing but the operator brings a share back after a reload.
  const askBeforeLeaving = (event: Event) => {
    // Cancelling this event makes the browser ask before it leaves the page.
    if (!bridge.desktop && screens.isSharing()) event.preventDefault();
  };
  page.addEventListener('beforeunload', askBeforeLeaving);

  return {
    devices,
    recovery,
    lostToViewers: screens.lostToViewers,
    hiddenOnVero: screens.hiddenOnVero,
    actions: {
      ...devices.actions,
      ...cameras.actions,
      ...screens.actions,
      beginRelink: relink.beginRelink,
      cancelRelink: relink.cancelRelink,
      waitingSlot: relink.waitingSlot,
    },
    dispose: () => {
      // A pass that is already queued then does nothing. The watching ends before the parts do,
      // and the last call drops the captures that remain.
      isDue = false;
      page.removeEventListener('beforeunload', askBeforeLeaving);
      for (const end of endings) end();
      screenRestore.dispose();
      screens.dispose();
      cameras.dispose();
      recovery.dispose();
      devices.dispose();
      captures.keepOnly(new Set());
    },
  };
};
export type Capture = ReturnType<typeof createCapture>;
export const useCapture = createArea<Capture>('capture');
