/*
 * Shows the support dialog while the support store holds a view, and picks the list, a ticket or
 * the new-ticket form by that view's name. Moving between them goes through store actions; the
 * dialog itself keeps only the open screenshot preview, which the thread and the form set through
 * the same callback. A separate notice shows news from that store, and its button opens the view
 * the news carries.
 */
import { LifeBuoy } from 'lucide-react';
import { useId, useState } from 'react';
import { useStore } from '../../../store';
import { BackButton, Button, DialogFrame, DialogHead, PassingNotice } from '../../../ui';
import { type SupportView, useSupport } from '../createSupport';
import { NewTicketForm } from './NewTicketForm';
import { type Preview, ScreenshotLightbox } from './Screenshots';
import { TicketList } from './TicketList';
import { TicketThread } from './TicketThread';

const TITLES = { list: 'My tickets', ticket: 'Ticket', new: 'New ticket' };

const SupportDialog = ({ view }: { view: SupportView }) => {
  const { closeSupport, openSupportView } = useSupport().actions;
  // Kept here rather than in the thread or the form, so one lightbox serves both. Undefined means
  // that none is open.
  const [preview, setPreview] = useState<Preview>();
  const id = useId();
  // The list names the dialog by the hidden "Contact support", since "My tickets" alone would not
  // say what was opened. The other views use their visible title.
  const isList = view.name === 'list';
  const openPreview = (addresses: readonly string[], index: number) => setPreview({ addresses, index });

  return (
    <DialogFrame className="support" labelledBy={isList ? `${id}-name` : `${id}-title`} onClose={closeSupport}>
      <span id={`${id}-name`} hidden>
        Contact support
      </span>
      <DialogHead
        id={`${id}-title`}
        start={!isList && <BackButton label="Back to my tickets" onClick={() => openSupportView({ name: 'list' })} />}
        title={TITLES[view.name]}
        onClose={closeSupport}
      />
      {isList && <TicketList />}
      {view.name === 'ticket' && <TicketThread key={view.ticketId} onPreview={openPreview} />}
      {view.name === 'new' && <NewTicketForm onPreview={openPreview} />}
      {preview && <ScreenshotLightbox preview={preview} onClose={() => setPreview(undefined)} />}
    </DialogFrame>
  );
};

export const ContactSupport = () => {
  const view = useStore(useSupport().store, (state) => state.view);
  // Without a view the dialog is unmounted, and an open preview goes with it.
  return view && <SupportDialog view={view} />;
};

/** Reports a reply of the team if the desktop shows no notifications. */
export const SupportNotice = () => {
  const { store, actions } = useSupport();
  const news = useStore(store, (state) => state.news);
  if (!news) return null;
  // The id is made of the words themselves, so two pieces of news with the same title and text
  // share one.
  return (
    <PassingNotice
      icon={LifeBuoy}
      newsId={`${news.title} ${news.text}`}
      title={news.title}
      text={news.text}
      onDismiss={actions.dismissSupportNews}
    >
      <Button onClick={() => actions.openSupportView(news.view)}>Open</Button>
    </PassingNotice>
  );
};
