import { ArrowUp } from 'lucide-react';
import type { RefObject } from 'react';
import { Button } from '../../../ui';

type NewerMessagesProps = { missed: number; list: RefObject<HTMLElement | null>; letGo: () => void };

/** Leads from a list that stands still to the newest message. */
export const NewerMessages = ({ missed, list, letGo }: NewerMessagesProps) =>
  missed > 0 && (
    <Button
      className="chat__newer"
      size="s"
      icon={ArrowUp}
      onClick={() => {
        letGo();
        list.current?.scrollTo({ top: 0 });
      }}
    >{`${missed} newer`}</Button>
  );
