/*
 * Shows one message of the service with its optional picture and button. Closing and following
 * both go through the news actions, so the dialog keeps no state of its own.
 */
import type { Announcement } from '../../../../bridge/app/announcements';
import { Button, Dialog } from '../../../ui';
import { useNews } from '../createNews';

export const AnnouncementDialog = ({ announcement }: { announcement: Announcement }) => {
  const { closeNews, followAnnouncement } = useNews().actions;
  const { title, body, imageUrl, buttonUrl, buttonLabel } = announcement;
  // A label without an address, or an address without a label, gives no second button, and "Got
  // it" becomes the main one.
  const hasButton = Boolean(buttonUrl && buttonLabel);
  return (
    <Dialog
      title={title}
      className="news"
      bodyClassName="news__message"
      onClose={closeNews}
      foot={
        <>
          <Button kind={hasButton ? 'default' : 'main'} data-first-focus onClick={closeNews}>
            Got it
          </Button>
          {hasButton && (
            <Button kind="main" onClick={() => followAnnouncement(announcement)}>
              {buttonLabel}
            </Button>
          )}
        </>
      }
    >
      {imageUrl && <img src={imageUrl} alt="" />}
      {body
        .split(/\n{2,}/)
        .filter(Boolean)
        .map((paragraph) => (
          <p key={paragraph}>{paragraph}</p>
        ))}
    </Dialog>
  );
};
