/*
 * Shows the audience figures of a broadcast, or an explanation in their place while `isVero` is
 * false. The counts arrive as props and the card keeps no state. Missing analytics or reactions
 * count as 0, so the list has the same four rows from the start.
 */
import { Users } from 'lucide-react';
import { Button, EmptyState } from '../../../ui';
import { totalViewers, type ViewCounts } from '../../destinations';

type AudienceCardProps = {
  isVero: boolean;
  viewCount: ViewCounts;
  sessionAnalytics: { peakViewers?: number; chatMessagesTotal?: number } | null | undefined;
  reactionCount: number | undefined;
  /** Undefined if this Studio has no statistics page. */
  onOpenStatistics: (() => void) | undefined;
};

export const AudienceCard = ({
  isVero,
  viewCount,
  sessionAnalytics,
  reactionCount = 0,
  onOpenStatistics,
}: AudienceCardProps) => {
  if (!isVero) {
    return (
      <section className="card" aria-label="Audience statistics">
        <EmptyState
          icon={Users}
          title="Audience data appears when you are live"
          text="Viewers, messages and reactions are counted during the broadcast."
        />
      </section>
    );
  }
  const viewers = totalViewers(viewCount);
  // Each label is both the visible term and the React key, so it must be unique; the rows appear
  // in this order. The peak is at least the current count: with 12 viewers and a reported peak of
  // 9, it shows 12.
  const terms = {
    'Viewers now': viewers,
    'Peak viewers': Math.max(viewers, sessionAnalytics?.peakViewers ?? 0),
    Messages: sessionAnalytics?.chatMessagesTotal ?? 0,
    Reactions: reactionCount,
  };
  return (
    <section className="card" aria-label="Audience statistics">
      <dl className="figures">
        {Object.entries(terms).map(([term, count]) => (
          <div key={term}>
            <dt className="note">{term}</dt>
            <dd className="health__value">{count.toLocaleString()}</dd>
          </div>
        ))}
      </dl>
      {onOpenStatistics && (
        <Button isWide onClick={onOpenStatistics}>
          Open live statistics
        </Button>
      )}
    </section>
  );
};
