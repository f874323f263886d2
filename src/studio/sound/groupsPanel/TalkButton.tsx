import { type KeyboardEvent, type PointerEvent, useEffect, useRef, useState } from 'react';
import { useStore } from '../../../store';
import { Button } from '../../../ui';
import { useSound } from '../createSound';
import { heardBesideTalk } from '../mixer/othersOn';
import type { GuestGroup } from './mixerGuests';

/**
 * Talks to one group for as long as it is held. It must notice every way of letting go, or the operator's microphone
 * would stay off the broadcast.
 */
export const TalkButton = ({ group, isEmpty }: { group: GuestGroup; isEmpty: boolean }) => {
  const { guestGroups, hearing } = useSound();
  const [isHeld, setHeld] = useState(false);
  const button = useRef<HTMLButtonElement>(null);
  // A disabled button does not notice that it is released, and would start to talk again when a guest joins.
  if (isEmpty && isHeld) setHeld(false);
  const isTalking = isHeld && !isEmpty;
  const stillHeard = useStore(hearing, ({ channels }) => heardBesideTalk(channels));

  useEffect(() => {
    const page = button.current?.ownerDocument.defaultView;
    if (!isTalking || !page) return;
    const letGo = () => setHeld(false);
    const endings = ['pointerup', 'pointercancel', 'blur'];
    guestGroups.setTalkback(group.id);
    for (const ending of endings) page.addEventListener(ending, letGo);
    return () => {
      for (const ending of endings) page.removeEventListener(ending, letGo);
      if (guestGroups.getTalkback() === group.id) guestGroups.setTalkback(null);
    };
  }, [isTalking, guestGroups, group.id]);

  const press = (event: PointerEvent | KeyboardEvent) => {
    if ('key' in event && event.key !== ' ' && event.key !== 'Enter') return;
    event.preventDefault();
    setHeld(true);
  };
  return (
    <Button
      ref={button}
      size="s"
      className="guest-group__talk"
      aria-label={`Hold to talk to ${group.label}`}
      title={`Hold to talk to ${group.label} only. Viewers do not hear your microphone until you let go. ${stillHeard}`.trim()}
      aria-pressed={isTalking}
      disabled={isEmpty}
      onPointerDown={press}
      onKeyDown={press}
      onKeyUp={() => setHeld(false)}
      onBlur={() => setHeld(false)}
    >
      Talk
    </Button>
  );
};
