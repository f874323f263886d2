import { useStore } from '../../../store';
import { useWebinar } from '../createWebinar';
import { roomReactionEmoji } from './roomTalk';

/** Each rises straight up, also when those before it have gone. */
const placeOf = (key: string): number => [...key].reduce((sum, letter) => sum + letter.charCodeAt(0) * 37, 0) % 80;

/** Reactions rise as they are sent. */
export const Floats = () => {
  const floats = useStore(useWebinar().talk, (now) => now.floats);
  return (
    <div className="floats" aria-hidden>
      {floats.map(({ key, reaction }) => (
        <span key={key} style={{ left: `${placeOf(key)}%` }}>
          {roomReactionEmoji(reaction)}
        </span>
      ))}
    </div>
  );
};
