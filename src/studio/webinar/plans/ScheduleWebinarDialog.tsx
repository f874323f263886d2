/*
 * Takes a name, date, time and length, and turns them into a scheduled webinar. The form keeps its
 * fields in one state and the progress of saving in another. On submit, the local date and time
 * become an ISO time, the webinar actions do the scheduling, and the returned link replaces the
 * form with a second dialog for copying it.
 */
import { Check, Copy } from 'lucide-react';
import { type FormEvent, useId, useState } from 'react';
import { Button, copyTextToClipboard, Dialog, Select, TextField } from '../../../ui';
import { linkWarning, wordsOf } from '../../guests';
import { useWebinar } from '../createWebinar';
import { Problem } from '../Problem';
import { useCopied } from '../room/useCopied';
import {
  defaultScheduleSlot,
  formatWebinarLength,
  scheduleTimeToIso,
  USUAL_LENGTH,
  WEBINAR_LENGTHS,
} from './planTimes';

/**
 * Select options carry text, so the minutes are strings here and in the form state, and become a
 * number again on submit.
 */
const LENGTHS = WEBINAR_LENGTHS.map((minutes) => ({ value: String(minutes), label: formatWebinarLength(minutes) }));

/**
 * Shown in place of the form once there is a link. The link is displayed without its protocol to
 * be shorter, but the button copies it whole.
 */
const Scheduled = ({ link, onClose }: { link: string; onClose: () => void }) => {
  const { isCopied, error, run } = useCopied();
  return (
    <Dialog
      title="Webinar scheduled"
      onClose={onClose}
      foot={
        <>
          <Button kind="main" icon={isCopied() ? Check : Copy} onClick={() => run(() => copyTextToClipboard(link))}>
            {isCopied() ? 'Copied' : 'Copy'}
          </Button>
          <Button data-first-focus onClick={onClose}>
            Done
          </Button>
        </>
      }
    >
      <p>Send this link ahead of time. Whoever opens it before the start sees when it begins.</p>
      <p className="webinar-plans__link">{link.replace(/^https?:\/\//, '')}</p>
      {linkWarning(link) && <p className="note">{linkWarning(link)}</p>}
      <Problem text={error} />
    </Dialog>
  );
};

/** Schedules a webinar. Its link can be sent immediately. */
export const ScheduleWebinarDialog = ({ onClose }: { onClose: () => void }) => {
  const { scheduleWebinar } = useWebinar().actions;
  const formId = useId();
  // The function runs only on the first render, so the suggested slot does not move while the host
  // is typing. Opened at 14:10, the form suggests 15:00; opened at 14:40, it suggests 16:00, as
  // the slot must be at least half an hour away.
  const [plan, setPlan] = useState(() => ({ title: '', ...defaultScheduleSlot(), minutes: String(USUAL_LENGTH) }));
  const [outcome, setOutcome] = useState({ isSaving: false, error: '', link: '' });
  // Must stay below the hooks, because React needs the same hooks in the same order on each
  // render.
  if (outcome.link) return <Scheduled link={outcome.link} onClose={onClose} />;

  // Merges into the latest state, so a change to one field keeps the others.
  const change = (fields: Partial<typeof plan>) => setPlan((before) => ({ ...before, ...fields }));
  const submit = async (event: FormEvent) => {
    // Without this, the browser would submit the form itself and reload the page.
    event.preventDefault();
    // Pressing Enter in a field can submit again while the first request is under way, which would
    // schedule a second webinar.
    if (outcome.isSaving) return;
    const scheduledFor = scheduleTimeToIso(plan.date, plan.time);
    // Incomplete fields end here, before anything is sent, and the form stays open with its
    // values.
    if (!scheduledFor) return setOutcome({ isSaving: false, error: 'Choose a date and a time.', link: '' });
    setOutcome({ isSaving: true, error: '', link: '' });
    try {
      // A name of nothing but spaces counts as empty and becomes "Webinar", the same word as the
      // placeholder.
      const title = plan.title.trim() || 'Webinar';
      const link = await scheduleWebinar({ title, scheduledFor, durationMinutes: Number(plan.minutes) });
      setOutcome({ isSaving: false, error: '', link });
    } catch (failure) {
      // The form stays filled in after a failure, and `isSaving` goes back to false so that the
      // host can try again.
      const error = wordsOf(failure, 'The webinar could not be scheduled. Try again.');
      setOutcome({ isSaving: false, error, link: '' });
    }
  };
  return (
    <Dialog
      title="Schedule a webinar"
      onClose={onClose}
      foot={
        <>
          <Button onClick={onClose}>Cancel</Button>
          <Button kind="main" type="submit" form={formId} isBusy={outcome.isSaving}>
            {outcome.isSaving ? 'Scheduling…' : 'Schedule'}
          </Button>
        </>
      }
    >
      <form id={formId} className="webinar-plans__form" onSubmit={submit}>
        <TextField
          label="Name"
          data-first-focus
          placeholder="Webinar"
          maxLength={100}
          value={plan.title}
          onChange={(title) => change({ title })}
        />
        <TextField label="Date" type="date" required value={plan.date} onChange={(date) => change({ date })} />
        <TextField label="Time" type="time" required value={plan.time} onChange={(time) => change({ time })} />
        <Select label="Length" options={LENGTHS} value={plan.minutes} onChange={(minutes) => change({ minutes })} />
      </form>
      <Problem text={outcome.error} />
    </Dialog>
  );
};
