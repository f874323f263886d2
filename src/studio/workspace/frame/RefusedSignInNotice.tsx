import { KeyRound } from 'lucide-react';
import { useStore } from '../../../store';
import { Button, Notice } from '../../../ui';
import { useAccount } from '../../account';
import { isAtWork, useOpenMatters, useStudio } from '../../runtime';
import { whatStays } from './questions';

/**
 * Signing in again closes the Studio, so it waits until the show is over. A notice that was closed on air comes back
 * then, with its button.
 */
export const RefusedSignInNotice = ({ onSignInAgain }: { onSignInAgain: () => void }) => {
  const isRefused = useStore(useAccount().isRefused, (current) => current);
  const isBusy = useStudio(isAtWork);
  const { open, close } = useOpenMatters('sign-in', isRefused ? [isBusy ? 'on air' : 'off air'] : []);
  if (open.length === 0) return null;
  const text = isBusy
    ? 'Changes to guests and destinations may fail. You can sign in again here once you are off air and not recording.'
    : `Going live may fail. “Sign in again” signs you out and opens the sign-in screen. ${whatStays()}`;
  return (
    <Notice icon={KeyRound} tally="alert" title="Your sign-in was refused" text={text} onDismiss={close}>
      {!isBusy && <Button onClick={onSignInAgain}>Sign in again</Button>}
    </Notice>
  );
};
