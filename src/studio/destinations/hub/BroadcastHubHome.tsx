/*
 * Shows the hub's first page: a row for each platform tile, with counts of connected accounts and
 * selected destinations above them. The tiles are worked out during rendering from the accounts,
 * connections and destinations in the store, so a change to any of them reaches the rows without a
 * copy to keep in step. Pressing a row's button passes its key up to the dialog, which picks the
 * next page. Loading and connecting states in the store drive the button labels and lock the
 * buttons.
 */
import { readStudioCapabilities } from '../../../config/studioCapabilities';
import { Badge, Button, counted, Row } from '../../../ui';
import { useAccount } from '../../account';
import { useStudio } from '../../runtime';
import { Picture } from '../platforms/Picture';
import { platformMark } from '../platforms/PlatformIcon';
import { FeaturePage } from './FeaturePage';
import { PlatformConnectionStatus } from './PlatformConnectionStatus';
import { hubPlatformTiles, type PlatformTile } from './platformTiles';

const PlatformRow = ({ tile, onSelect }: { tile: PlatformTile; onSelect: (key: string) => void }) => {
  const { key, name, selectedCount, picture, pictureName, line, verb } = tile;
  // True for the one row whose platform is being connected, which is the row that shows the
  // progress text.
  const isPending = useStudio((state) => state.platformConnectionPendingKey === key);
  const isFinishing = useStudio((state) => state.platformConnectionFinishing === true);
  // Both parts are needed: loading may be for another platform or a general refresh, and then this
  // row keeps its normal label.
  const isLoading = useStudio((state) => state.platformLoading && state.platformLoadingKey === key);
  // A pending connection locks the buttons of all rows, so a second one cannot be started from
  // here, whereas loading locks just the row concerned.
  const isAnyPending = useStudio((state) => state.platformConnectionPendingKey !== null);
  // A pending connection wins over loading. The visible text changes with the state, but the
  // button's accessible name stays verb plus platform name, so it remains recognisable.
  const label = () => {
    if (isPending) return isFinishing ? 'Connecting…' : 'Waiting for browser…';
    return isLoading ? 'Opening…' : verb;
  };
  return (
    <Row
      picture={<Picture address={picture} name={pictureName} otherwise={platformMark(key)} />}
      name={
        <>
          {name} {selectedCount > 0 && <Badge tally="next">{selectedCount} selected</Badge>}
        </>
      }
      more={line}
    >
      <Button aria-label={`${verb} ${name}`} disabled={isLoading || isAnyPending} onClick={() => onSelect(key)}>
        {label()}
      </Button>
    </Row>
  );
};

export const BroadcastHubHome = ({ onSelectPlatform }: { onSelectPlatform: (key: string) => void }) => {
  const platformAccounts = useStudio((state) => state.platformAccounts);
  const platformConnections = useStudio((state) => state.platformConnections);
  const destinations = useStudio((state) => state.destinations);
  const isLoading = useStudio((state) => state.platformLoading);
  const isPending = useStudio((state) => state.platformConnectionPendingKey !== null);
  const { refreshAll } = useAccount().actions;
  const { platformAccountConnection: canConnect } = readStudioCapabilities();
  // Counts enabled records of all platforms, not all saved ones: with three destinations of which
  // one is switched off, the bar says 2.
  const selectedCount = destinations.filter(({ enabled }) => enabled).length;

  return (
    <FeaturePage
      eyebrow="Destinations"
      title="Choose where to go live"
      description="Connect once, then reuse destinations across desktop, web and mobile."
    >
      <div className="hub__bar">
        <p className="note grow">
          {counted(platformAccounts.length, 'connected account')} · {counted(selectedCount, 'selected destination')}
        </p>
        <Button isBusy={isLoading} disabled={isPending} onClick={() => refreshAll()}>
          Refresh
        </Button>
      </div>
      <PlatformConnectionStatus />
      <ul className="hub__list">
        {hubPlatformTiles({ platformAccounts, platformConnections, destinations }, canConnect).map((tile) => (
          <PlatformRow key={tile.key} tile={tile} onSelect={onSelectPlatform} />
        ))}
      </ul>
    </FeaturePage>
  );
};
