import { type KeyboardEvent, type PointerEvent, useEffect, useRef, useState } from 'react';
import { Button } from '../../../ui';
import { useStudio } from '../../runtime';
import { useSound } from '../createSound';
import type { GuestGroup } from './mixerGuests';

/**
 * Talks to one group for as long as it is held. It must notice every way of letting go, or the operator's microphone
 * would stay off the broadcast.
 */
export const TalkButton = ({ group, isEmpty }: { group: GuestGroup; isEmpty: boolean }) => {
  const { guestGroups } = useSound();
  const [isHeld, setHeld] = useState(false);
  const button = useRef<HTMLButtonElement>(null);
  // A disabled button does not notice that it is released, and would start to talk again when a guest joins.
  if (isEmpty && isHeld) setHeld(false);
  const isTalking = isHeld && !isEmpty;
  /** It may carry voices, but also music that must not stop on air. */
  const hasDaw = useStudio(({ channels }) =>
    Object.values(channels).some(({ type, muted }) => type === 'daw-audio' && !muted),
  );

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
      title={`Hold to talk to ${group.label} only. Viewers hear no microphone until you let go.${hasDaw ? ' They still hear your DAW.' : ''}`}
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
