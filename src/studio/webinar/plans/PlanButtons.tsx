/*
 * Offers the way into the two dialogs for scheduled webinars, and exports the rule for when
 * another one may be scheduled. The count comes from the plans store, filtered by time, and this
 * component does not fetch the list itself.
 */
import { CalendarPlus, List } from 'lucide-react';
import { useStore } from '../../../store';
import { Badge, Button } from '../../../ui';
import { isWebinarOpen } from '../../guests';
import { type StudioState, useDialogs, useStudio } from '../../runtime';
import { useWebinar } from '../createWebinar';
import { upcomingWebinars } from './planTimes';

/** False while a room is open, because there can be only one webinar at a time. */
export const useCanSchedule = (): boolean =>
  useStudio((state: StudioState) => !isWebinarOpen(state) && !state.remoteProduction?.webinar?.scheduledFor);

export const PlanButtons = () => {
  const canSchedule = useCanSchedule();
  const { openDialog } = useDialogs().actions;
  const { plans } = useWebinar();
  const planned = useStore(plans, (now) => now.planned);
  // Counts on each render what still has a working link, so a webinar that ended yesterday drops
  // out at the next render without a new list from the service. At zero, the button shows the list
  // icon instead of the badge.
  const count = upcomingWebinars(planned).length;
  return (
    <div className="people__actions">
      {canSchedule && (
        <Button size="s" icon={CalendarPlus} onClick={() => openDialog('scheduleWebinar')}>
          Schedule for later
        </Button>
      )}
      <Button size="s" icon={count > 0 ? undefined : List} onClick={() => openDialog('plannedWebinars')}>
        Scheduled webinars{count > 0 && <Badge label={`${count} scheduled`}>{count}</Badge>}
      </Button>
    </div>
  );
};
