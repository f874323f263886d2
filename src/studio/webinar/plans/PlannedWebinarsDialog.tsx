/*
 * Shows the plans store as a list of rows and lets the host copy a link, open a room or ask to
 * cancel. The list is read again when the dialog opens, and the rows follow the store. Opening and
 * scheduling close the dialog first, while a cancellation only raises a request and leaves it
 * open.
 */
import { CalendarDays, CalendarPlus, Check, Copy, Trash2 } from 'lucide-react';
import { useEffect } from 'react';
import type { PlannedWebinar } from '../../../../bridge/guests/production';
import { useStore } from '../../../store';
import { Button, copyTextToClipboard, Dialog, EmptyState, IconButton, Row, RowKeys } from '../../../ui';
import { isWebinarOpen } from '../../guests';
import { useDialogs, useStudio } from '../../runtime';
import { useWebinar } from '../createWebinar';
import { Problem } from '../Problem';
import { useCopied } from '../room/useCopied';
import { useCanSchedule } from './PlanButtons';
import { formatScheduleLine, upcomingWebinars } from './planTimes';

/** The scheduled webinars, each with buttons to copy its link, open it or cancel it. */
export const PlannedWebinarsDialog = ({ onClose }: { onClose: () => void }) => {
  const { plans, actions } = useWebinar();
  const planned = useStore(plans, (now) => now.planned);
  // This is about the room running here and disables every Open button. The words "Open now" in a
  // row come from that row's own production instead.
  const isOpen = useStudio(isWebinarOpen);
  const canSchedule = useCanSchedule();
  const { openDialog } = useDialogs().actions;
  const { isCopied, error, run } = useCopied();
  // `void` makes the effect return nothing, since React would take a returned promise for a
  // cleanup function. Until the answer comes, the rows show the list already in the store.
  useEffect(() => void actions.readPlans(), [actions]);
  // Returns a click handler and runs nothing yet. On the click, this dialog is closed before the
  // next step starts.
  const then = (next: () => void) => () => {
    onClose();
    next();
  };
  const rowOf = (plan: PlannedWebinar) => {
    const { production, link } = plan;
    // The id is the row's key and also the name under which a copy is noted, so "Copied" appears
    // only in the row whose button was pressed. A plan without a link gets no copy button.
    const { id, title = 'Webinar', webinar } = production;
    return (
      <Row
        key={id}
        icon={CalendarDays}
        name={title}
        more={`${isWebinarOpen({ remoteProduction: production }) ? 'Open now · ' : ''}${formatScheduleLine(webinar?.scheduledFor, webinar?.durationMinutes)}`}
        hint={link?.universalLink ?? ''}
      >
        {link && (
          <Button
            size="s"
            icon={isCopied(id) ? Check : Copy}
            aria-label={`Copy the link to ${title}`}
            onClick={() => run(() => copyTextToClipboard(link.universalLink), id)}
          >
            {isCopied(id) ? 'Copied' : 'Copy'}
          </Button>
        )}
        <Button
          size="s"
          disabled={isOpen}
          data-tip={isOpen ? 'End the webinar running now first' : 'Open the room - people can come in'}
          onClick={then(() => void actions.openPlanned(plan))}
        >
          Open
        </Button>
        <RowKeys>
          <IconButton
            icon={Trash2}
            label={`Cancel ${title}`}
            data-tip="Cancel this webinar"
            onClick={() => actions.requestCancel(plan)}
          />
        </RowKeys>
      </Row>
    );
  };
  // Sorted by start, the next one first. If the store holds only ended or long past webinars, this
  // is empty and the placeholder text appears.
  const rows = upcomingWebinars(planned).map(rowOf);
  return (
    <Dialog
      className="webinar-plans"
      title="Scheduled webinars"
      onClose={onClose}
      foot={
        <>
          {canSchedule && (
            <Button icon={CalendarPlus} onClick={then(() => openDialog('scheduleWebinar'))}>
              Schedule a webinar
            </Button>
          )}
          <Button kind="main" data-first-focus onClick={onClose}>
            Done
          </Button>
        </>
      }
    >
      {rows.length > 0 ? (
        <ul>{rows}</ul>
      ) : (
        <EmptyState text="No webinars scheduled. Plan one and its link is ready to send right away." />
      )}
      <Problem text={error} />
    </Dialog>
  );
};
