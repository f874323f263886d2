/*
 * Sums up the guest room in one line, from the counts that `countGuests` derives from the relays
 * on each render. The button appears only if there is a handler to open the room.
 */
import { Button } from '../../../ui';
import { countGuests, type GuestRelay } from './cardFigures';

type GuestRoomSummaryCardProps = {
  relays: readonly GuestRelay[];
  /** Undefined if this Studio has no guest room. */
  onOpenGuestRoom: (() => void) | undefined;
};

export const GuestRoomSummaryCard = ({ relays, onOpenGuestRoom }: GuestRoomSummaryCardProps) => {
  const { waiting, onAir } = countGuests(relays);
  return (
    <section className="card" aria-label="Guest room summary">
      <p>
        {waiting} waiting backstage · {onAir} on Preview or Vero
      </p>
      {onOpenGuestRoom && (
        <Button isWide onClick={onOpenGuestRoom}>
          Open Guest room
        </Button>
      )}
    </section>
  );
};
