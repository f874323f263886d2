/*
 * Puts together the destinations panel: the list of rows, the stream title, and a foot with the
 * apply and broadcast buttons. Rows report a wish to remove through setRemoving, and the id kept
 * there opens the confirmation, which changes the selection itself. One clock is made here and
 * given to each row, so that LinkedIn countdowns agree. The small components for the bar, the tab
 * and the empty list read the store on their own and need no props.
 */
import '../destinations.css';
import { Radio, Settings2 } from 'lucide-react';
import { type ReactNode, useCallback, useState } from 'react';
import { Badge, Button, EmptyState, IconButton, TextArea } from '../../../ui';
import { isBroadcasting, useStudio } from '../../runtime';
import { useDestinations } from '../createDestinations';
import { hasSelectedTarget } from '../records/selection';
import { showTitleHint } from '../records/showTitle';
import { LONGEST_TITLE } from '../records/texts';
import { ApplyVeroChanges, hasWaitingVeroChanges } from './ApplyVeroChanges';
import { DestinationRow } from './DestinationRow';
import { hasLinkedInDestination } from './linkedInLeadIn';
import { RemoveDestination } from './RemoveDestination';
import { isListedDestination, troubledDestinationCount } from './rowRules';
import { useElapsedSince } from './useElapsedSince';

/** For the panel's bar. */
export const ManageDestinations = () => {
  // Looks at saved destinations alone. An account without destinations still gives "Connect
  // destination" here, unlike in the empty list below.
  const hasDestinations = useStudio((state) => state.destinations.length > 0);
  const { openBroadcastHub } = useDestinations().actions;
  return (
    <IconButton
      className="destinations__manage"
      icon={Settings2}
      label={hasDestinations ? 'Manage destinations' : 'Connect destination'}
      onClick={() => openBroadcastHub()}
    />
  );
};

/** The panel's name, with the number of destinations that need attention. */
export const DestinationsTab = () => {
  // Zero hides the badge, so the tab shows a number just when something needs attention.
  const troubled = useStudio(troubledDestinationCount);
  return (
    <>
      Destinations
      {troubled > 0 && <Badge tally="alert">{troubled}</Badge>}
    </>
  );
};

const NoDestinations = () => {
  // Adds accounts to destinations, so someone who has connected an account but selected nothing is
  // told to select, not to connect. With no destinations and one account the sum is 1 and the
  // title reads "No destinations selected".
  const hasDestinations = useStudio((state) => state.destinations.length + state.platformAccounts.length > 0);
  const { openBroadcastHub } = useDestinations().actions;
  return (
    <EmptyState
      icon={Radio}
      title={hasDestinations ? 'No destinations selected' : 'Add destination'}
      text={hasDestinations ? 'Choose where your program goes' : 'Connect a platform or custom RTMP output'}
    >
      <Button onClick={() => openBroadcastHub()}>
        {hasDestinations ? 'Manage destinations' : 'Connect destination'}
      </Button>
    </EmptyState>
  );
};

const StreamTitle = () => {
  // The field is controlled by the store: typing goes through setStreamTitle, and the counter
  // below measures the same value that the field shows.
  const title = useStudio((state) => state.streamTitle);
  const { setStreamTitle } = useDestinations().actions;
  return (
    <div className="stream-title">
      <TextArea
        label="Stream Title"
        hint={useStudio(showTitleHint)}
        placeholder="Add a title for this stream"
        rows={2}
        maxLength={LONGEST_TITLE}
        value={title}
        onChange={setStreamTitle}
      />
      <span className="note stream-title__count">
        {title.length}/{LONGEST_TITLE}
      </span>
    </div>
  );
};

type DestinationsPanelProps = {
  /** Applies a changed selection to the running broadcast. */
  onApplyChanges: () => void;
  /** The button that starts and ends the broadcast. */
  goVero?: ReactNode;
};

/** Shows the selected destinations with their state, and the title of the stream. */
export const DestinationsPanel = ({ onApplyChanges, goVero }: DestinationsPanelProps) => {
  // These are the stored records, selected or not; the filters below derive from them what counts
  // as enabled and what is listed.
  const destinations = useStudio((state) => state.destinations);
  const veroDestinationIds = useStudio((state) => state.veroDestinationIds);
  const hasTarget = useStudio(hasSelectedTarget);
  const isVero = useStudio((state) => state.isVero);
  const isRunning = useStudio(isBroadcasting);
  // Keeps the foot visible for the apply button even when no goVero button is passed in.
  const hasWaitingChanges = useStudio(hasWaitingVeroChanges);
  // Holds the id of the destination being removed, and an empty string means that no dialog is
  // open. With an id instead of a record, the dialog reads the current record from the store and
  // notices changes.
  const [removing, setRemoving] = useState('');
  // Must keep its identity between renders, because RemoveDestination has it among the
  // dependencies of its effect.
  const stopRemoving = useCallback(() => setRemoving(''), []);

  // Its length also tells the rows whether the last selected destination is at stake. It is taken
  // from all destinations, not from the listed ones.
  const enabledDestinations = destinations.filter(({ enabled }) => enabled);
  const veroStartedAt = useStudio((state) => state.veroStartedAt);
  // Counts for LinkedIn only if such a destination is enabled, since no other platform has a
  // lead-in to show. Rows must cope with an undefined clock.
  const clock = useElapsedSince(isRunning, hasLinkedInDestination(enabledDestinations), veroStartedAt);
  // May be longer than the enabled ones: during a broadcast it includes deselected destinations
  // that are still on air or on their way out. When it is empty, the hint to add or select one
  // takes its place.
  const listed = destinations.filter((destination) => isListedDestination(destination, veroDestinationIds, isRunning));

  return (
    <>
      <div className="panel__body scroll destinations">
        {listed.length === 0 ? (
          <NoDestinations />
        ) : (
          <ul>
            {listed.map((destination) => (
              <DestinationRow
                key={destination.id}
                destination={destination}
                isLastSelected={enabledDestinations.length <= 1}
                clock={clock}
                onRemove={setRemoving}
              />
            ))}
          </ul>
        )}
        <StreamTitle />
      </div>
      {(goVero || hasWaitingChanges) && (
        <div className="panel__foot destinations__foot">
          <ApplyVeroChanges isWide onApply={onApplyChanges} />
          {goVero}
          {!hasTarget && !isVero && <p className="note">Select at least one destination to go live.</p>}
        </div>
      )}
      {removing && <RemoveDestination id={removing} onClose={stopRemoving} />}
    </>
  );
};
