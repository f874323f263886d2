/*
 * Collects a new support ticket, hands it over for sending and then confirms it. The message,
 * screenshots, busy flag and sending error belong to the draft under NEW_TICKET, while the other
 * fields and the errors by field belong to the form in the same drafts store. The components hold
 * no typed text themselves, so what the user sees follows from the stores. The support store
 * decides whether the confirmation, the limit notice or the form is shown.
 */
import { type FormEvent, useId } from 'react';
import { useStore } from '../../../store';
import { Button, Checkbox, Segments, Select, TextArea, TextField } from '../../../ui';
import { useStudio } from '../../runtime';
import { useSupport } from '../createSupport';
import { draftOf, NEW_TICKET, type TicketForm } from '../drafts';
import { readWriter } from '../sendingTickets';
import {
  LONGEST_EMAIL,
  LONGEST_MESSAGE,
  LONGEST_NAME,
  MOST_SCREENSHOTS,
  TICKET_CATEGORIES,
  TICKET_PRODUCTS,
  type TicketErrors,
} from '../ticketRules';
import { openTicketsLimit } from '../ticketTexts';
import { type OnPreview, ScreenshotPicker } from './Screenshots';

/**
 * The entry with the value '' stands for no choice yet. It is disabled so that it cannot be
 * picked, and validateTicketForm refuses '' because it is not among the categories.
 */
const CATEGORIES = [
  { value: '', label: 'Select a ticket category', isDisabled: true },
  ...TICKET_CATEGORIES.map((category) => ({ value: category, label: category })),
];

/**
 * An empty reference leaves out the sentence with the number but still confirms that the ticket
 * was sent.
 */
const Sent = ({ reference }: { reference: string }) => {
  const { openSupportView } = useSupport().actions;
  return (
    <>
      <div className="dialog__body support__body" role="status">
        <h3 className="dialog__title">Ticket sent</h3>
        <p>
          {reference && (
            <>
              Your ticket number is <strong className="support__reference">{reference}</strong>.{' '}
            </>
          )}
          We will answer by email and here, in My tickets.
        </p>
      </div>
      <footer className="dialog__foot">
        <Button kind="main" data-first-focus onClick={() => openSupportView({ name: 'list' })}>
          My tickets
        </Button>
      </footer>
    </>
  );
};

const Form = ({ onPreview }: { onPreview: OnPreview }) => {
  const { drafts, actions } = useSupport();
  const form = useStore(drafts, (state) => state.form);
  // The counter under the message uses the trimmed length, as validateTicketForm does, whereas
  // maxLength also counts outer blanks: "  abc " shows 3/1000 but takes up 6.
  const { message, isBusy, error } = useStore(drafts, draftOf(NEW_TICKET));
  const user = useStudio((state) => state.user);
  // The name and email fields show these values and not the form's own. If the account has the
  // name "Inés Falk", that is shown even when the form holds "Somebody Else".
  const writer = readWriter(user, form);
  // The Send button sits in the footer, outside the form element. This id ties the two together,
  // so the button submits the form just as the Enter key does in a text field.
  const formId = useId();
  const { errors } = form;

  // Editing a field clears only its own error; the others stay. The key remains with the value
  // undefined, so test the value and not whether the key exists.
  const change = (name: keyof TicketErrors, fields: Partial<TicketForm>) =>
    actions.changeTicketForm({ ...fields, errors: { ...errors, [name]: undefined } });
  // Gives the extra props for a field filled from the account. Otherwise the result is false, and
  // spreading false adds nothing, so the field stays editable.
  const isLocked = (name: 'fullName' | 'email') =>
    writer[name].isKnown && { readOnly: true, isQuiet: true, title: 'From your VarNelo account' };
  const submit = (event: FormEvent) => {
    // Without this the browser would submit the form itself and load a new page.
    event.preventDefault();
    // The outcome is not awaited here but read from the stores: a sentReference replaces the form
    // with the confirmation, and an error in the draft appears beside the button.
    void actions.sendTicket();
  };

  // noValidate turns off the browser's own checks, which would otherwise hold back the submit
  // event on a malformed email and show their own bubble in place of the messages in errors.
  return (
    <>
      <form id={formId} className="dialog__body support__body scroll" noValidate onSubmit={submit}>
        <div className="support__pair">
          <TextField
            label="Full name *"
            placeholder="First and last name"
            maxLength={LONGEST_NAME}
            disabled={isBusy}
            error={errors.fullName}
            {...isLocked('fullName')}
            value={writer.fullName.value}
            onChange={(fullName) => change('fullName', { fullName })}
          />
          <TextField
            label="Email address *"
            type="email"
            placeholder="name@example.com"
            maxLength={LONGEST_EMAIL}
            disabled={isBusy}
            error={errors.email}
            {...isLocked('email')}
            value={writer.email.value}
            onChange={(email) => change('email', { email })}
          />
        </div>
        <Select
          label="What do you need help with? *"
          options={CATEGORIES}
          disabled={isBusy}
          error={errors.category}
          value={form.category}
          onChange={(category) => change('category', { category })}
        />
        <div className="field">
          <span className="field__label">Where is the problem?</span>
          <Segments
            label="Where is the problem?"
            options={TICKET_PRODUCTS.map((product) => ({ ...product, isDisabled: isBusy }))}
            value={form.product}
            onChange={(product) => actions.changeTicketForm({ product })}
          />
        </div>
        <TextArea
          label="What happened? *"
          hint={`${message.trim().length}/${LONGEST_MESSAGE}`}
          placeholder="Include the product, destination and the last step that worked."
          maxLength={LONGEST_MESSAGE}
          rows={5}
          disabled={isBusy}
          error={errors.message}
          value={message}
          onChange={(typed) => {
            // The message is part of the draft and not of the form, so it takes two steps: the
            // first stores the text, the second passes no fields and only clears the error.
            actions.changeDraft(NEW_TICKET, typed);
            change('message', {});
          }}
        />
        <div className="field">
          <ScreenshotPicker draftKey={NEW_TICKET} onPreview={onPreview} />
          <span className="note">Up to {MOST_SCREENSHOTS} PNG or JPEG files, 5 MB each</span>
        </div>
        <div className="field">
          <Checkbox
            label="Include technical details"
            isChecked={form.includesDetails}
            isDisabled={isBusy}
            onChange={(includesDetails) => actions.changeTicketForm({ includesDetails })}
          />
          <span className="note">
            Studio’s version, screen and state, to help us find the problem faster. No passwords or keys.
          </span>
        </div>
      </form>
      <footer className="dialog__foot">
        {error && (
          <p className="field__error grow" role="alert">
            {error}
          </p>
        )}
        <Button kind="main" type="submit" form={formId} isBusy={isBusy}>
          {isBusy ? 'Sending…' : 'Send'}
        </Button>
      </footer>
    </>
  );
};

export const NewTicketForm = ({ onPreview }: { onPreview: OnPreview }) => {
  const { sentReference, isAtLimit, openCount } = useStore(useSupport().store, (state) => state);
  // Compared with undefined because '' also means sent, just without a number. This has to come
  // before the limit: the ticket just sent may be the one that reaches it, and the user would then
  // see the limit notice instead of the confirmation.
  if (sentReference !== undefined) return <Sent reference={sentReference} />;
  if (isAtLimit) return <p className="dialog__body support__body">{openTicketsLimit(openCount)}</p>;
  return <Form onPreview={onPreview} />;
};
