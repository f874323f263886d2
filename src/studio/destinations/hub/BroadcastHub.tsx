/*
 * Shows the destinations dialog and decides which of its pages is visible: the list of platforms,
 * one platform's destinations, or an RTMP form. The page is local state, first derived from the
 * platform requested in the store and then changed by selecting a row or going back. Selecting a
 * platform without a connection also starts connecting it. While a broadcast runs, a line above
 * the page says what a change will do.
 */
import '../destinations.css';
import { useEffect, useEffectEvent, useState } from 'react';
import { readStudioCapabilities } from '../../../config/studioCapabilities';
import { BackButton, Dialog } from '../../../ui';
import { isBroadcasting, type StudioState, useStudio, useStudioStore } from '../../runtime';
import { useDestinations } from '../createDestinations';
import { isApiPlatform, platformLabel } from '../platforms/catalogue';
import { areLastKept } from '../records/liveChanges';
import { BroadcastHubHome } from './BroadcastHubHome';
import { DestinationSetupPage } from './DestinationSetupPage';
import { isHubPlatformConnected } from './platformTiles';
import { RtmpDestinationSetupPage, type RtmpPlatform } from './RtmpDestinationSetupPage';

/**
 * The mode decides which other field exists, so a page that needs a platform cannot be set without
 * one.
 */
type Page = { mode: 'hub' } | { mode: 'destination'; platform: string } | { mode: 'rtmp'; platform: RtmpPlatform };

/**
 * These three keys lead to the RTMP form; the check also narrows the type, so the form's
 * `platform` needs no cast.
 */
const isRtmpPlatform = (key: string): key is RtmpPlatform => ['rtmp', 'instagram', 'tiktok'].includes(key);

const titleOf = (page: Page): string => {
  if (page.mode === 'hub') return 'Destinations';
  if (page.mode === 'destination') return platformLabel(page.platform);
  return page.platform === 'rtmp' ? 'Configure RTMP' : `Configure ${platformLabel(page.platform)}`;
};

/** What a change in this dialog does to the running broadcast. */
const runningText = (state: StudioState): string => {
  // The cases go from narrow to general. Editing a destination that is part of the broadcast wins
  // over the kept-destinations text, and the "Apply live changes" text is what remains.
  const { editingDestinationId, veroDestinationIds } = state;
  // The others cannot be edited on air.
  if (editingDestinationId && veroDestinationIds.includes(editingDestinationId))
    return 'A broadcast is running. Studio tries this destination again as soon as you save it.';
  if (state.isVero && areLastKept(state))
    return 'A broadcast is running. It keeps its destinations until you select another one. END VERO ends the show.';
  return 'A broadcast is running. Press "Apply live changes" under Destinations to use what you change here.';
};

const HubDialog = () => {
  const store = useStudioStore();
  const { closeBroadcastHub, setHubPlatform, connectHubPlatform, cancelEditRtmpDestination } =
    useDestinations().actions;
  const isRunning = useStudio(isBroadcasting);
  const isVero = useStudio((state) => state.isVero);
  const canConnect = readStudioCapabilities().platformAccountConnection;
  // Reads the store at the moment of the call, so the answer is current in handlers and effects,
  // but it does not by itself render the dialog again.
  const isConnected = (key: string) => isHubPlatformConnected(store.getState(), key);

  // Runs once per mount. A request for `tiktok` opens the RTMP form even without a connection,
  // while an API platform that is not connected falls back to the list.
  const [page, setPage] = useState<Page>(() => {
    const requested = store.getState().broadcastHubRequestedPlatform ?? '';
    if (isRtmpPlatform(requested)) return { mode: 'rtmp', platform: requested };
    const isUsable = isApiPlatform(requested) && isConnected(requested);
    return isUsable ? { mode: 'destination', platform: requested } : { mode: 'hub' };
  });

  // Covers a dialog opened directly on `instagram` or `tiktok`, where no row was pressed and
  // `select` never ran. Plain `rtmp` has no account to connect.
  const connectRequested = useEffectEvent(() => {
    if (page.mode === 'rtmp' && page.platform !== 'rtmp' && canConnect && !isConnected(page.platform))
      connectHubPlatform(page.platform);
  });
  // The empty dependency list limits this to mounting; otherwise going back or choosing a page
  // could start a second connection beside the one from `select`.
  useEffect(() => connectRequested(), []);

  const whatChangesDo = useStudio(runningText);
  const select = (key: string) => {
    setHubPlatform(key);
    setPage(isRtmpPlatform(key) ? { mode: 'rtmp', platform: key } : { mode: 'destination', platform: key });
    // The page is already set here, so the progress of a connection shows on the platform's own
    // page. Plain RTMP and connected platforms need nothing more.
    if (key === 'rtmp' || isConnected(key)) return;
    connectHubPlatform(key);
  };
  const back = () => {
    // Otherwise the next form would overwrite the destination that was being edited.
    cancelEditRtmpDestination();
    setPage({ mode: 'hub' });
  };
  // Gives undefined when accounts cannot be connected in this environment. `DestinationSetupPage`
  // then uses its own call to `connectHubPlatform`.
  const connect = (key: string) => (canConnect ? () => connectHubPlatform(key) : undefined);

  return (
    <Dialog
      className="hub"
      data-floating-panel
      data-broadcast-hub-surface="true"
      title={titleOf(page)}
      closeLabel="Close Destinations"
      onClose={closeBroadcastHub}
      headStart={page.mode !== 'hub' && <BackButton label="Back to destinations" onClick={back} />}
    >
      {isRunning && (
        <p className="hub__running" data-tally={isVero ? 'air' : undefined} role="status">
          {whatChangesDo}
        </p>
      )}
      {page.mode === 'hub' && <BroadcastHubHome onSelectPlatform={select} />}
      {page.mode === 'destination' && (
        <DestinationSetupPage key={page.platform} platform={page.platform} onChangeAccount={connect(page.platform)} />
      )}
      {page.mode === 'rtmp' && (
        <RtmpDestinationSetupPage
          platform={page.platform}
          onConnectAccount={page.platform === 'rtmp' ? undefined : connect(page.platform)}
        />
      )}
    </Dialog>
  );
};

/** The dialog in which the operator chooses where a broadcast goes. */
export const BroadcastHub = () => {
  const isOpen = useStudio((state) => state.broadcastHubOpen);
  // The monitor's window can ask for another platform while the dialog is open. The key then makes it start there.
  const requested = useStudio((state) => state.broadcastHubRequestedPlatform);
  // Closing unmounts the dialog, so its page is forgotten. While it is open, a different requested
  // platform changes the key and mounts a new dialog; a repeated request for the same platform
  // leaves the current page alone.
  return isOpen && <HubDialog key={requested} />;
};
