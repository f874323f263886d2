/*
 * Lists the destinations of the running broadcast with their state and viewers, above a footer
 * with the totals and the button that ends everything. `activeDestinations` picks those that
 * belong to the broadcast, and the component adds the selected ones that do not receive.
 * Everything is derived from the studio state at each render; applying changes and ending streams
 * are left to the caller.
 */
import { Radio } from 'lucide-react';
import type { ReactNode } from 'react';
import { isDestinationPlatform } from '../../../../bridge/broadcast/platformTable';
import { Button, Chip, counted, EmptyState, Icon, Lamp, Row, SurfacePage, type Tally } from '../../../ui';
import {
  ApplyVeroChanges,
  type DestinationRecord,
  destinationStateLabel,
  hubDestinationName,
  isListedDestination,
  isSelected,
  platformLabel,
  platformMark,
  receivingCount,
  totalViewers,
  useDestinations,
  viewersOf,
  whyLost,
} from '../../destinations';
import { isBroadcasting, type StudioState, useStudio } from '../../runtime';

/**
 * Kinds that are not listed here give `undefined`, and the row then has no tally colour.
 */
const TALLIES: Record<string, Tally> = { vero: 'air', failed: 'alert', offline: 'alert' };

/** The destinations of the running broadcast, and those that are joining or leaving it. */
export const activeDestinations = (state: StudioState): DestinationRecord[] => {
  // Off air the list is empty, whatever IDs the state still holds. On air, each destination is
  // tested as a copy with `enabled: false`, so its switch cannot put it on the list: one that was
  // just enabled but has not joined stays out. The filter still returns the original records and
  // not the copies.
  if (!isBroadcasting(state)) return [];
  return state.destinations.filter((one) => isListedDestination({ ...one, enabled: false }, state.veroDestinationIds));
};

/**
 * A dash stands for an unknown count, while a known zero is shown as 0.
 */
const shownCount = (count: number | undefined) => count?.toLocaleString() ?? '-';

type DestinationsMonitorProps = {
  /** How long the show has been on air. */
  time: ReactNode;
  onApplyChanges: () => void;
  onEndAllStreams: () => void;
};

/** Shows each destination of the broadcast with its state and viewers. */
export const DestinationsMonitor = ({ time, onApplyChanges, onEndAllStreams }: DestinationsMonitorProps) => {
  // Takes the whole state because the helpers below read many parts of it, so any change of the
  // state renders the list again.
  const state = useStudio((whole) => whole);
  const { openBroadcastHub } = useDestinations().actions;
  const { viewCount, streamMetrics, reconnectingDestinationIds } = state;
  // Holds the same objects as `state.destinations`, which is why `includes` can compare them by
  // identity below. Copies would match nothing.
  const active = activeDestinations(state);
  const isRunning = isBroadcasting(state);
  // Also show selected destinations that do not receive: they need the operator's attention most.
  const shown = state.destinations.filter((one) => active.includes(one) || (isRunning && isSelected(one)));
  // An empty `viewCount` means that no platform has reported yet. That is told apart from a
  // reported total of 0.
  const viewers =
    Object.keys(viewCount).length > 0 ? `${shownCount(totalViewers(viewCount))} viewers` : 'Viewers unknown';
  // Converts kbps to Mbps with one decimal, so 6540 reads "6.5 Mbps aggregate". Zero is treated as
  // not measured.
  const rate =
    streamMetrics.bitrateKbps > 0
      ? `${(streamMetrics.bitrateKbps / 1000).toFixed(1)} Mbps aggregate`
      : 'Aggregate bitrate unavailable';

  return (
    <>
      <SurfacePage>
        <ul className="page-list page-wide">
          {shown.map((one) => {
            const { label, kind } = destinationStateLabel(state, one, undefined);
            // Reconnecting comes first: such a destination gets the alert colour whatever its kind
            // says.
            const tally = reconnectingDestinationIds.includes(one.id) ? 'alert' : TALLIES[kind];
            const lost = whyLost(one, state.keptDestinationIds);
            // The reason for a loss takes the place of the viewer count, as the row has one line
            // for both.
            const viewersOrReason = lost || `Viewers ${shownCount(viewersOf(one, active, viewCount))}`;
            // The hub has pages by platform. A destination whose platform is not in the table
            // opens the `rtmp` page.
            const hub = isDestinationPlatform(one.platform) ? one.platform : 'rtmp';
            return (
              <Row
                key={one.id}
                icon={platformMark(one.platform)}
                iconSize="l"
                name={hubDestinationName(one)}
                more={`${platformLabel(one.platform || 'rtmp')} · ${viewersOrReason}`}
                tally={tally}
              >
                {kind === 'vero' ? (
                  <span className="note">Healthy</span>
                ) : (
                  <Chip isBare tally={tally}>
                    <Lamp tally={tally} />
                    {label}
                  </Chip>
                )}
                <Button size="s" onClick={() => openBroadcastHub(hub)}>
                  Manage destination
                </Button>
              </Row>
            );
          })}
          {shown.length === 0 && (
            <li>
              <EmptyState icon={Radio} text="No broadcast destinations are active." />
            </li>
          )}
        </ul>
      </SurfacePage>
      <footer className="dialog__foot">
        {state.isVero && (
          <Chip isBare tally="air">
            <Icon of={Radio} />
            Vero {time}
          </Chip>
        )}
        <p className="note grow">
          {counted(receivingCount(state), 'active destination')}
          {isRunning && ` · ${viewers} · ${rate}`}
        </p>
        <ApplyVeroChanges onApply={onApplyChanges} />
        <Button kind="air" disabled={!isRunning} onClick={onEndAllStreams}>
          End all streams
        </Button>
      </footer>
    </>
  );
};
