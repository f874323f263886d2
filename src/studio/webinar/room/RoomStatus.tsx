import { Check, Link } from 'lucide-react';
import { useEffect } from 'react';
import { Button, Chip, ElapsedClock, Lamp } from '../../../ui';
import { asksForNickname, isWebinarOpen } from '../../guests';
import { useNotices, useStudio } from '../../runtime';
import { OPENS_ROOM } from './createRoom';
import { useInviteLink } from './useInviteLink';

/** Shows whether the room is open, with a button that copies its link. */
export const RoomStatus = () => {
  const isOpen = useStudio(isWebinarOpen);
  const openedAt = useStudio((state) => state.remoteProduction?.webinar?.openedAt);
  const { link, isOpening, isCopied, error, copy, prompt } = useInviteLink();
  const { showNoticeModal } = useNotices().actions;
  // The bar has no space for the reason. For a missing nickname, there is a question already.
  useEffect(() => {
    if (error && !asksForNickname(error)) showNoticeModal({ title: 'The link was not copied', text: error });
  }, [error, showNoticeModal]);
  return (
    <>
      <Button
        icon={isCopied ? Check : Link}
        className="webinar-copy"
        isBusy={isOpening}
        data-tip={link || 'Create the invite link'}
        onClick={copy}
      >
        {isCopied ? 'Copied' : 'Copy invite link'}
      </Button>
      <span data-tip={isOpen ? undefined : OPENS_ROOM}>
        <Chip isBare size="l">
          <Lamp isOn={isOpen} />
          {isOpen ? 'Webinar open' : 'Rehearsal'}
          {isOpen && openedAt && <ElapsedClock since={Date.parse(openedAt)} />}
        </Chip>
      </span>
      {prompt}
    </>
  );
};
