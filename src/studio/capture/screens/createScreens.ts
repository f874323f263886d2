/*
 * Builds the Studio's screen sharing out of its parts and hands back one object to drive them. The
 * parts that start, run and pick shares get the same session, lock and journal, so they agree on
 * which start is current. A pick, a repair by the health watcher and a reconnection for viewers
 * all go through one startScreenShare. Source names flow in from the picker's list and from direct
 * listings, and are looked up when a share starts. Watchers run from creation until dispose.
 */
import type { DesktopSourceName } from '../../../../bridge/devices/desktop';
import type { VarNeloBridge } from '../../../../bridge/mainWindow';
import { watch } from '../../../store';
import type { ScreenSource } from '../../composition';
import type { Feeds } from '../../feeds';
import type { Notices, Store, StudioState } from '../../runtime';
import type { CanvasActions } from '../../scenes';
import type { ChangeOnAir, OnAir } from '../heldLayers';
import type { LayerCaptures } from '../layerCaptures';
import type { Relink } from '../relink';
import { canBeCaptured, matchScreensToSources } from '../restore/matchScreens';
import { createCaptureLock } from './captureDeadline';
import { createCaptureJournal } from './captureJournal';
import { askBrowserForDisplay, collectDesktopCapture } from './displayCapture';
import { followHiddenWindows } from './hiddenWindows';
import { followMirroredScreens } from './mirroredScreens';
import { followOfferedSources } from './offeredSources';
import { createPickerSession } from './pickerSession';
import { createRunningShares } from './runningShares';
import { createScreenPicker } from './screenPicker';
import { watchShareHealth } from './shareHealth';
import { createShareStart, type DisplayOpeners } from './shareStart';

type Given = {
  store: Store<StudioState>;
  bridge: Pick<VarNeloBridge, 'app' | 'desktop'>;
  captures: LayerCaptures;
  layers: Pick<CanvasActions, 'addScreenShareSource' | 'removeScreenShareSource'>;
  onAir: OnAir;
  changeOnAir: ChangeOnAir;
  relink: Relink;
  notices: Notices;
  heldFrame: Feeds['heldFrame'];
  isSaturated: () => boolean;
  addLog: (line: string) => void;
  openers?: DisplayOpeners;
};

const OPENERS: DisplayOpeners = {
  collect: collectDesktopCapture,
  askBrowser: askBrowserForDisplay,
};

export const createScreens = ({ bridge, openers = OPENERS, ...given }: Given) => {
  const { store, addLog } = given;
  const { desktop } = bridge;
  const session = createPickerSession(store);
  const lock = createCaptureLock();
  // The lock only excludes those who hold the same one, so it must be created once here and passed
  // on, as must the session and the journal.
  const parts = { ...given, desktop, openers, session, lock, journal: createCaptureJournal(addLog) };

  // The names of the sources when they were last listed. A share keeps the name, to be found again at the next start.
  const names = new Map<string, string>();
  // Replaces the whole map, so names of closed windows go. An empty list changes nothing: hiding
  // the picker empties screenSources, and the names must outlast that.
  const remember = (sources: readonly DesktopSourceName[]) => {
    if (sources.length > 0) names.clear();
    for (const { id, name } of sources) names.set(id, name);
  };
  const shares = createRunningShares(parts);
  const { startScreenShare, repair } = createShareStart({ ...parts, shares, nameOf: (id) => names.get(id) });
  const picker = createScreenPicker({ ...parts, startScreenShare });
  const endings = [
    watch(store, (state) => state.screenSources, remember),
    followOfferedSources(store, desktop),
    followMirroredScreens(store, bridge.app),
    watchShareHealth({ ...given, shown: shares.shown, repair }),
  ];

  /** Returns an empty list if the desktop cannot be read now. */
  const listDesktopSources = async (): Promise<DesktopSourceName[]> => {
    // A missing host, a host without this call and a failed call all end as an empty list, which
    // leaves the remembered names alone.
    const sources = (await desktop?.listSourceNames?.().catch(() => undefined)) ?? [];
    remember(sources);
    return sources;
  };
  // Its regular looks go through listDesktopSources, so they also refresh the names while a shared
  // window is on Vero.
  const hiddenWindows = followHiddenWindows({ ...given, listDesktopSources });

  return {
    startScreenShare,
    followLayers: shares.followLayers,
    isSharing: shares.isSharing,
    lostToViewers: shares.lostToViewers,
    hiddenOnVero: hiddenWindows.names,
    hasLostWindow: shares.hasLostWindow,
    /** True while a share is starting or the operator is choosing one. */
    isStarting: () => lock.isBusy() || store.getState().screenPickerOpen,
    listDesktopSources,
    actions: {
      ...picker.actions,
      startScreenShare,
      /**
       * Fills a place on Vero at once, whatever scene is on Preview. The operator chooses, unless exactly one window has
       * the title of the closed one.
       */
      reconnectForViewers: async (share: ScreenSource) => {
        const present = await listDesktopSources();
        const [match] = matchScreensToSources([share], present);
        // Comes before both branches, so that the automatic start and the picker alike run with
        // this share's place as the target.
        given.relink.beginRelink({ kind: 'screen', slotId: share.id, isForViewers: true });
        // A match that cannot be captured now also leads to the picker.
        if (match && canBeCaptured(match, present)) await startScreenShare(match.desktopSourceId, match.captureKind);
        else await picker.actions.openScreenSourcePicker(share.captureKind);
      },
    },
    dispose: () => {
      // Stops a capture that is still starting, once it arrives.
      session.advance();
      hiddenWindows.dispose();
      // The watchers stop before the picker and the shares are disposed of, so changes these make
      // to the store no longer reach them.
      for (const end of endings) end();
      picker.dispose();
      shares.dispose();
    },
  };
};
export type Screens = ReturnType<typeof createScreens>;
