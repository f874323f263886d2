/*
 * Draws one destination in the panel's list, with its picture, name, state and buttons. The state
 * badge from rowRules decides the tally, which colours both the row and its chip and also decides
 * where the pencil stands. The removal lock is worked out separately and turns the remove button
 * into a padlock that explains itself. The row removes nothing: it hands the id to onRemove, and
 * the panel asks for confirmation.
 */
import { Check, Lock, Pencil, Server, TriangleAlert, X } from 'lucide-react';
import type { DestinationRecord } from '../../../../bridge/broadcast/platforms';
import { Chip, IconButton, Lamp, Row, RowKeys, Spinner, type Tally } from '../../../ui';
import { isBroadcasting, useStudio } from '../../runtime';
import { useDestinations } from '../createDestinations';
import { platformLabel } from '../platforms/catalogue';
import { Picture } from '../platforms/Picture';
import { platformMark } from '../platforms/PlatformIcon';
import { areLastKept } from '../records/liveChanges';
import { whyLeftOut, whyLost } from '../records/selection';
import { type ElapsedClock, linkedInLeadInActive } from './linkedInLeadIn';
import {
  type DestinationBadge,
  destinationPictureUrl,
  destinationRemovalBlockedText,
  destinationRemovalLock,
  destinationStateLabel,
  hubDestinationName,
} from './rowRules';

/**
 * Kinds that are missing here, such as 'selected' or 'countdown', get no tally. Reconnecting is
 * handled in the row, because its kind is shared with starting and stopping.
 */
const TALLIES: Partial<Record<DestinationBadge['kind'], Tally>> = { vero: 'air', failed: 'alert', offline: 'alert' };

const StateChip = ({ label, kind, tally }: DestinationBadge & { tally: Tally | undefined }) => {
  if (kind === 'failed')
    return (
      <Chip isLit tally="alert" icon={TriangleAlert}>
        {label}
      </Chip>
    );
  // A spinner marks states that will pass by themselves, a lamp the settled ones, and a check the
  // selection. The kinds do not overlap, so a chip has at most one of these marks.
  return (
    <Chip isBare tally={tally} {...(kind === 'selected' && { icon: Check })}>
      {(kind === 'reconn' || kind === 'countdown') && <Spinner />}
      {(kind === 'vero' || kind === 'offline' || kind === 'ready') && <Lamp tally={tally} />}
      {label}
    </Chip>
  );
};

type DestinationRowProps = {
  destination: DestinationRecord;
  /** The last selected destination cannot be removed on air. */
  isLastSelected: boolean;
  clock: ElapsedClock | undefined;
  onRemove: (id: string) => void;
};

export const DestinationRow = ({ destination, isLastSelected, clock, onRemove }: DestinationRowProps) => {
  const accounts = useStudio((state) => state.platformAccounts);
  const isStartingVero = useStudio((state) => state.isStartingVero);
  const isRunning = useStudio(isBroadcasting);
  const reconnectingDestinationIds = useStudio((state) => state.reconnectingDestinationIds);
  const keptDestinationIds = useStudio((state) => state.keptDestinationIds);
  // Outside a broadcast nothing can be kept on air, so isVero is tested first.
  const isKept = useStudio((state) => state.isVero && areLastKept(state));
  const isUpdating = useStudio((state) => state.veroDestinationUpdating);
  const { openRtmpForm } = useDestinations().actions;

  const { id, type, platform, enabled, veroStatus } = destination;
  const name = hubDestinationName(destination);
  const reconnecting = reconnectingDestinationIds.includes(id);
  const badge = destinationStateLabel(
    { isStartingVero, reconnectingDestinationIds, keptDestinationIds },
    destination,
    clock,
  );
  // Both tests are needed. 'reconn' is also the kind of "Starting…" and "Stopping…", and a
  // destination whose id is in the reconnecting list may show a countdown or "Failed" instead,
  // which bring their own tally or none.
  const tally = reconnecting && badge.kind === 'reconn' ? 'alert' : TALLIES[badge.kind];

  const lock = destinationRemovalLock(destination, {
    studioStarting: isStartingVero,
    broadcastRunning: isRunning,
  });
  // isLastSelected is passed as true to each row when at most one destination is enabled, so
  // enabled picks out the row it is about. Its text replaces the usual lock text.
  const isOnlyOne = enabled && isLastSelected && isRunning;
  const lockText = isOnlyOne
    ? 'END VERO ends the show.'
    : destinationRemovalBlockedText(destination, lock, { isKept, isUpdating });

  // The text is kept in a variable because the markup below compares the state with it, to give a
  // lost destination its own styled reason with a tooltip.
  const lost = whyLost(destination, keptDestinationIds);
  // The first match wins: a LinkedIn lead-in hides the reason for a loss, and a loss hides the
  // reason for being left out.
  const status = () => {
    if (linkedInLeadInActive(destination, clock)) return 'Scheduling the live event';
    if (lost) return lost;
    const leftOut = whyLeftOut(destination);
    if (leftOut) return leftOut;
    // The chip already shows the state, and there is no room to repeat it.
    if (enabled) return undefined;
    // Reached for deselected destinations alone, which are in the list because the running
    // broadcast still has them.
    return veroStatus === 'stopping' ? 'Stopping broadcast' : 'Active broadcast destination';
  };
  const state = status();
  // Tests lock and not lockText: the last selected destination, if it is offline during a
  // broadcast, has no lock but does have a lock text, and its RTMP settings can still be edited.
  const pencil = type === 'rtmp' && !lock && (
    <IconButton
      icon={Pencil}
      label={`Edit ${name}`}
      data-tip="Edit destination"
      onClick={() => openRtmpForm(destination)}
    />
  );

  return (
    <Row
      className="dest"
      picture={
        <Picture
          address={destinationPictureUrl(destination, accounts)}
          otherwise={type === 'rtmp' && platform === 'rtmp' ? Server : platformMark(platform)}
        />
      }
      name={name}
      more={
        lost && state === lost ? (
          <span className="dest__reason" data-tip={lost}>
            {lost}
          </span>
        ) : (
          [platformLabel(platform || 'rtmp'), state].filter(Boolean).join(' · ')
        )
      }
      tally={tally}
    >
      <RowKeys>
        {tally !== 'alert' && pencil}
        {lockText ? (
          <IconButton icon={Lock} label={lockText} aria-disabled />
        ) : (
          <IconButton
            icon={X}
            label={`Remove ${name} from selected destinations`}
            data-tip="Remove from selected destinations"
            onClick={() => onRemove(id)}
          />
        )}
      </RowKeys>
      {/* The message about a refused destination names the pencil, so it is seen before the pointer is here. */}
      {tally === 'alert' && pencil}
      <StateChip {...badge} tally={tally} />
    </Row>
  );
};
