/*
 * Shows the destinations panel and the broadcast hub in the states an operator can meet. Fixture
 * builders make a few destinations and accounts once, and the samples reuse them with small
 * changes, so ids match between the destinations, the accounts and the lists of ids in the state.
 * `Panel` and `Hub` each wrap their views in a sample studio of their own.
 */
import { BroadcastHub, DestinationsPanel, DestinationsTab, ManageDestinations } from '../studio/destinations';
import {
  accountEntry,
  connectedAccount,
  platformDestination,
  rtmpDestination,
} from '../studio/destinations/records.fixture';
import type { StudioState } from '../studio/runtime';
import { Button } from '../ui';
import { SampleStudio } from './sampleStudio';

const nights = platformDestination();
/**
 * The account and external ids repeat those of the second account and its `p1` entry below, so
 * this destination can be matched to a connected page.
 */
const sessions = platformDestination({
  id: 'facebook-1',
  platform: 'facebook',
  accountId: 'f1',
  destinationName: 'Pier 9 Sessions',
  externalId: 'p1',
});
const twitch = platformDestination({ id: 'twitch-1', platform: 'twitch', destinationName: 'harbournights' });
const linkedIn = platformDestination({ id: 'linkedin-1', platform: 'linkedin', destinationName: 'Pier 9' });
const hall = rtmpDestination({ name: 'Town hall screen' });

/**
 * The second account mixes a profile, a page that may stream and a page that may not because a
 * permission is missing. This puts an unusable entry beside usable ones.
 */
const accounts = [
  connectedAccount({
    destinations: [accountEntry(), accountEntry({ destinationId: 'UC2', destinationName: 'Harbour Nights Extra' })],
  }),
  connectedAccount({
    platform: 'facebook',
    accountId: 'f1',
    displayName: 'Mara Lind',
    username: 'mara.lind',
    destinations: [
      accountEntry({ destinationId: 'f1', destinationName: 'Mara Lind', destinationType: 'profile' }),
      accountEntry({ destinationId: 'p1', destinationName: 'Pier 9 Sessions', destinationType: 'page' }),
      accountEntry({
        destinationId: 'p2',
        destinationName: 'Harbour Town',
        destinationType: 'page',
        isAllowedStream: false,
        missingScopes: ['publish_video'],
      }),
    ],
  }),
];

/**
 * While on Vero the button is always enabled, so the broadcast can be ended even when no
 * destination is enabled. Before that it needs `canGo`.
 */
const GoVero = ({ isVero, canGo }: { isVero: boolean; canGo: boolean }) => (
  <Button kind={isVero ? 'air' : 'main'} size="l" isWide disabled={!isVero && !canGo}>
    {isVero ? 'END VERO' : 'GO VERO'}
  </Button>
);

/**
 * `isVero` is written after the spread, so the prop wins over a value inside `state`. `canGo` is
 * true if at least one destination is enabled; a state without destinations gives undefined, which
 * `Boolean` turns into false.
 */
const Panel = ({ state, isVero = false }: { state: Partial<StudioState>; isVero?: boolean }) => (
  <SampleStudio state={{ ...state, isVero }}>
    <section className="panel" aria-label="Destinations">
      <header className="panel__bar">
        <div className="tabs grow">
          <h2 className="tab tab--title">
            <DestinationsTab />
          </h2>
        </div>
        <ManageDestinations />
      </header>
      <DestinationsPanel
        onApplyChanges={() => {}}
        goVero={<GoVero isVero={isVero} canGo={Boolean(state.destinations?.some(({ enabled }) => enabled))} />}
      />
    </section>
  </SampleStudio>
);

/**
 * `as const` keeps the two values as literal types, so the object can be spread into a destination
 * without widening them to plain strings.
 */
const live = { status: 'VERO', veroStatus: 'vero' } as const;

/**
 * The panels run from no destinations, through a prepared broadcast, to two on Vero, and end with
 * a single disabled server. The first Vero panel mixes two live destinations, one that is kept
 * while it reconnects, one without a live status and one that failed. In the second, a destination
 * is live but disabled, while its id is still in `veroDestinationIds`.
 */
export const DestinationPanels = () => (
  <main className="panels">
    <Panel state={{}} />
    <Panel
      state={{ destinations: [nights, sessions, hall], platformAccounts: accounts, streamTitle: 'Harbour Nights' }}
    />
    <Panel
      isVero
      state={{
        destinations: [
          { ...nights, ...live },
          { ...sessions, ...live },
          twitch,
          linkedIn,
          { ...hall, status: 'Offline', veroStatus: 'failed' },
        ],
        veroDestinationIds: [nights, sessions, twitch, linkedIn, hall].map(({ id }) => id),
        keptDestinationIds: [twitch.id],
        reconnectingDestinationIds: [twitch.id],
      }}
    />
    <Panel
      isVero
      state={{
        destinations: [
          { ...nights, ...live },
          { ...sessions, ...live, enabled: false },
        ],
        veroDestinationIds: [nights.id, sessions.id],
      }}
    />
    <Panel state={{ destinations: [{ ...hall, enabled: false }] }} />
  </main>
);

/**
 * Called as a plain function, not used as a component, so its argument is the state itself. That
 * state is spread last, so `HubHome` can empty the destinations and `HubServer` can replace them.
 */
const Hub = (state: Partial<StudioState>) => (
  <SampleStudio
    state={{ platformAccounts: accounts, destinations: [nights, sessions, hall], broadcastHubOpen: true, ...state }}
  >
    <BroadcastHub />
  </SampleStudio>
);

export const HubHome = () =>
  Hub({ platformError: { message: 'Choose at least one destination before going live.' }, destinations: [] });
export const HubAccounts = () => Hub({ broadcastHubRequestedPlatform: 'facebook' });
/**
 * The saved server is disabled and has no stream key, while the draft has its own values, so the
 * form can be told apart from the stored record.
 */
export const HubServer = () =>
  Hub({
    broadcastHubRequestedPlatform: 'rtmp',
    destinationDraft: { name: 'Quay', rtmpUrl: 'rtmps://live.quay.example/app', streamKey: 'quay', accountId: '' },
    destinations: [rtmpDestination({ enabled: false, streamKey: undefined })],
  });
