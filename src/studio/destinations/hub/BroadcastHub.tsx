import '../destinations.css';
import { useEffect, useEffectEvent, useState } from 'react';
import { readStudioCapabilities } from '../../../config/studioCapabilities';
import { BackButton, Dialog } from '../../../ui';
import { isBroadcasting, useStudio, useStudioStore } from '../../runtime';
import { useDestinations } from '../createDestinations';
import { isApiPlatform, platformLabel } from '../platforms/catalogue';
import { BroadcastHubHome } from './BroadcastHubHome';
import { DestinationSetupPage } from './DestinationSetupPage';
import { isHubPlatformConnected } from './platformTiles';
import { RtmpDestinationSetupPage, type RtmpPlatform } from './RtmpDestinationSetupPage';

type Page = { mode: 'hub' } | { mode: 'destination'; platform: string } | { mode: 'rtmp'; platform: RtmpPlatform };

const isRtmpPlatform = (key: string): key is RtmpPlatform => ['rtmp', 'instagram', 'tiktok'].includes(key);

const titleOf = (page: Page): string => {
  if (page.mode === 'hub') return 'Destinations';
  if (page.mode === 'destination') return platformLabel(page.platform);
  return page.platform === 'rtmp' ? 'Configure RTMP' : `Configure ${platformLabel(page.platform)}`;
};

const HubDialog = () => {
  const store = useStudioStore();
  const { closeBroadcastHub, setHubPlatform, connectHubPlatform, cancelEditRtmpDestination } =
    useDestinations().actions;
  const isRunning = useStudio(isBroadcasting);
  const isVero = useStudio((state) => state.isVero);
  const canConnect = readStudioCapabilities().platformAccountConnection;
  const isConnected = (key: string) => isHubPlatformConnected(store.getState(), key);

  const [page, setPage] = useState<Page>(() => {
    const requested = store.getState().broadcastHubRequestedPlatform ?? '';
    if (isRtmpPlatform(requested)) return { mode: 'rtmp', platform: requested };
    const isUsable = isApiPlatform(requested) && isConnected(requested);
    return isUsable ? { mode: 'destination', platform: requested } : { mode: 'hub' };
  });

  const connectRequested = useEffectEvent(() => {
    if (page.mode === 'rtmp' && page.platform !== 'rtmp' && canConnect && !isConnected(page.platform))
      connectHubPlatform(page.platform);
  });
  useEffect(() => connectRequested(), []);

  // The others cannot be edited on air.
  const isLostEdited = useStudio(({ editingDestinationId: id, veroDestinationIds }) =>
    Boolean(id && veroDestinationIds.includes(id)),
  );
  const select = (key: string) => {
    setHubPlatform(key);
    setPage(isRtmpPlatform(key) ? { mode: 'rtmp', platform: key } : { mode: 'destination', platform: key });
    if (key === 'rtmp' || isConnected(key)) return;
    connectHubPlatform(key);
  };
  const back = () => {
    // Otherwise the next form would overwrite the destination that was being edited.
    cancelEditRtmpDestination();
    setPage({ mode: 'hub' });
  };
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
          {isLostEdited
            ? 'A broadcast is running. Studio tries this destination again as soon as you save it.'
            : 'A broadcast is running. Press "Apply live changes" under Destinations to use what you change here.'}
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
  return isOpen && <HubDialog key={requested} />;
};
