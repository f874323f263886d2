/*
 * Presents the webinar on a few fixed cards and then leads into it. The button and the dialog's
 * own closing share one handler, so there is no way out that merely cancels. That handler calls
 * `openFromIntro` and then tells the owner to take the dialog away.
 */
import { Hand, Layers, Link, MicOff, Video } from 'lucide-react';
import { Button, Dialog, Icon } from '../../ui';
import { useWebinar } from './createWebinar';

/**
 * The title is also the React key of its card, so two cards must not have the same one.
 */
const FEATURES = [
  {
    icon: Video,
    title: 'You open full screen',
    text: "The host's camera takes the stage the moment you switch.",
  },
  { icon: Link, title: 'One invite link', text: 'Everyone joins from the link, in a browser or the VarNelo app.' },
  { icon: MicOff, title: 'You hold the mics', text: 'Mute all, allow unmute, hands, co-hosts.' },
  { icon: Layers, title: 'Still a studio', text: 'Scenes, sources and multistream keep working.' },
];

/** Introduces the webinar before the first one. Closing it in any way opens the webinar. */
export const IntroDialog = ({ onClose }: { onClose: () => void }) => {
  const { openFromIntro } = useWebinar().actions;
  // Passed to `Dialog` in place of the bare `onClose`; handing that over directly would close the
  // introduction without opening the webinar.
  const goOn = () => {
    openFromIntro();
    onClose();
  };
  return (
    <Dialog
      className="webinar-intro"
      title="One link. Up to 100 people."
      note="Your studio runs the room."
      onClose={goOn}
      foot={
        <>
          <p className="note grow">Your scenes stay as they are. Switch back any time.</p>
          <Button kind="main" data-first-focus onClick={goOn}>
            Got it
          </Button>
        </>
      }
    >
      <ul className="webinar-intro__cards">
        {FEATURES.map(({ icon, title, text }) => (
          <li key={title}>
            <Icon of={icon} size="l" />
            <p>{title}</p>
            <p className="note">{text}</p>
          </li>
        ))}
      </ul>
      <p className="legend">Start with</p>
      <p className="webinar-intro__kind">
        <Icon of={Hand} />
        Webinar <span className="note">Guests watch and raise hands. On stage, they speak.</span>
      </p>
    </Dialog>
  );
};
