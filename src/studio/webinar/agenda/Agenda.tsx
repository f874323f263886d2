/*
 * Lists the agenda and lets the host add, edit, remove and mark its segments. `Agenda` holds a
 * single piece of state, which form is open, so at most one segment is edited at a time. The form
 * keeps what is typed to itself until it is submitted, then goes through the webinar's actions.
 * The list is read from the settings store, so a change made there comes back as new rows.
 */
import { Pencil, Plus, Trash2 } from 'lucide-react';
import { type FormEvent, type KeyboardEvent, useEffect, useRef, useState } from 'react';
import { useStore } from '../../../store';
import { withPlainDigits } from '../../../typedText';
import { Button, EmptyState, IconButton, Row, RowKeys, TextField } from '../../../ui';
import { useWebinar } from '../createWebinar';
import { Problem } from '../Problem';
import { Section } from '../workspace/Section';
import { type AgendaSegment, agendaTotalMinutes, formatAgendaMinutes } from './agenda';

type FormProps = {
  /** The segment to edit; without one, the form adds a new segment. */
  segment?: AgendaSegment;
  /**
   * Called after a successful submit, on Cancel and on Escape; the form itself never disappears on
   * its own.
   */
  onClose: () => void;
};

const SegmentForm = ({ segment, onClose }: FormProps) => {
  const { addSegment, updateSegment } = useWebinar().actions;
  // The segment is read just once, when the form appears. Later changes to it do not overwrite
  // what is being typed.
  const [title, setTitle] = useState(segment?.title ?? '');
  // Kept as text, so that the field can be empty while a new number is typed.
  const [minutes, setMinutes] = useState(String(segment?.minutes ?? 5));
  // The effect below also runs when the form first appears, so a newly opened form is scrolled
  // into view as well.
  const [error, setError] = useState('');
  const form = useRef<HTMLFormElement>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: below a long agenda, an error would be out of sight.
  useEffect(() => {
    // Newer browsers return a promise, which an effect must not return.
    void form.current?.scrollIntoView({ block: 'nearest' });
  }, [error]);
  const submit = (event: FormEvent) => {
    // Without this the browser would submit the form itself and load the page anew.
    event.preventDefault();
    if (segment) updateSegment(segment.id, { title, minutes: Number(minutes) });
    // `addSegment` answers with the reason for a refusal, or with an empty text when it has added
    // the segment. An edit has no such answer and closes the form. An emptied minutes field
    // arrives as 0, because `Number('')` is 0.
    const refusal = segment ? '' : addSegment(title, Number(minutes));
    // After a refusal the form stays open with its text, so nothing has to be typed again.
    if (refusal) setError(refusal);
    else onClose();
  };
  // Listens on the whole form, so Escape works from either field and from the buttons. What was
  // typed is dropped.
  const leaveByKey = (event: KeyboardEvent) => {
    if (event.key !== 'Escape') return;
    // Keeps the key from closing anything else.
    event.preventDefault();
    onClose();
  };
  return (
    <form ref={form} className="segment-form" onSubmit={submit} onKeyDown={leaveByKey}>
      <TextField
        label="Segment name"
        hideLabel
        autoFocus
        placeholder="Segment name"
        maxLength={60}
        value={title}
        onChange={setTitle}
      />
      <div className="segment-form__foot">
        <TextField
          label="Minutes"
          hideLabel
          inputMode="numeric"
          value={minutes}
          onChange={(text) => setMinutes(withPlainDigits(text).replace(/\D/g, '').slice(0, 3))}
        />
        <span className="legend grow">min</span>
        <Button size="s" onClick={onClose}>
          Cancel
        </Button>
        <Button size="s" kind="main" type="submit" disabled={!title.trim()}>
          {segment ? 'Save' : 'Add'}
        </Button>
      </div>
      <Problem text={error} />
    </form>
  );
};

const SegmentRow = ({ segment, number, onEdit }: { segment: AgendaSegment; number: number; onEdit: () => void }) => {
  const { settings, actions } = useWebinar();
  const { id, title, minutes } = segment;
  // Without a running segment the id is `null`, which matches no row. Pressing the running row
  // sends that same `null` to clear it.
  const isRunning = useStore(settings, ({ agendaCurrentId }) => agendaCurrentId === id);
  return (
    <Row
      name={`${number}. ${title}`}
      more={formatAgendaMinutes(minutes)}
      hint={isRunning ? 'Running now - click to clear' : 'Mark as running now'}
      isSelected={isRunning}
      onSelect={() => actions.setCurrentSegment(isRunning ? null : id)}
    >
      <RowKeys>
        <IconButton icon={Pencil} label={`Edit ${title}`} onClick={onEdit} />
        <IconButton icon={Trash2} label={`Remove ${title}`} onClick={() => actions.removeSegment(id)} />
      </RowKeys>
    </Row>
  );
};

/**
 * Shares `edited` with the ids of segments, so no segment may have this id.
 */
const NEW = 'new';

/** The segments of the webinar with their lengths. `TimesUpNotice` warns when the running one has had its time. */
export const Agenda = () => {
  const { settings } = useWebinar();
  const agenda = useStore(settings, (now) => now.agenda);
  // The id of the segment being edited, `NEW` for the form below the list, or empty when no form
  // is open. `restoreAgenda` drops entries with an empty id, so a restored segment cannot match
  // the empty state.
  const [edited, setEdited] = useState('');
  const close = () => setEdited('');
  // Looks the id up instead of testing for an empty text: if the edited segment is removed
  // elsewhere, its form goes with it, and the add button has to come back.
  const isIdle = edited !== NEW && !agenda.some(({ id }) => id === edited);
  // Used in two places, below the list and in the empty state. The length of the agenda decides
  // between them, so it appears once at most.
  const add = (
    <Button size="s" icon={Plus} onClick={() => setEdited(NEW)}>
      Add segment
    </Button>
  );
  return (
    <Section
      id="agenda"
      title="Agenda"
      what="agenda"
      className="agenda"
      isAtFoot
      head={<span className="legend">{agenda.length > 0 ? formatAgendaMinutes(agendaTotalMinutes(agenda)) : '-'}</span>}
    >
      <ol>
        {agenda.map((segment, index) =>
          segment.id === edited ? (
            <li key={segment.id}>
              <SegmentForm segment={segment} onClose={close} />
            </li>
          ) : (
            <SegmentRow key={segment.id} segment={segment} number={index + 1} onEdit={() => setEdited(segment.id)} />
          ),
        )}
      </ol>
      {edited === NEW && <SegmentForm onClose={close} />}
      {isIdle && agenda.length > 0 && <div className="agenda__add">{add}</div>}
      {isIdle && agenda.length === 0 && (
        <EmptyState title="No agenda yet" text="Add segments to time the webinar.">
          {add}
        </EmptyState>
      )}
    </Section>
  );
};
