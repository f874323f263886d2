import { useStore } from '../../../store';
import { useStudio } from '../../runtime';
import { useWebinar } from '../createWebinar';
import { useProfilePrompt } from '../profile/useProfilePrompt';
import { useCopied } from './useCopied';

/** The link of the webinar, and a function that copies it. Render `prompt` beside the button. */
export const useInviteLink = () => {
  const { linkOf, room, actions } = useWebinar();
  const link = useStudio(linkOf);
  const isOpening = useStore(room, (now) => now.isOpening);
  const { beforeCreate, prompt } = useProfilePrompt();
  const { isCopied, error, run } = useCopied();
  const copyNow = () => void run(actions.copyInvite);
  return {
    link,
    isOpening,
    isCopied: isCopied(),
    error,
    prompt,
    copy: () => (link ? copyNow() : beforeCreate(copyNow)),
  };
};
