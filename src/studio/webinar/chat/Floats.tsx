import { useStore } from '../../../store';
import { useWebinar } from '../createWebinar';
import { roomReactionEmoji } from './roomTalk';

/** Reactions rise as they are sent. */
export const Floats = () => {
  const floats = useStore(useWebinar().talk, (now) => now.floats);
  return (
    <div className="floats" aria-hidden>
      {floats.map(({ key, reaction }, index) => (
        <span key={key} style={{ left: `${8 + ((index * 37) % 84)}%` }}>
          {roomReactionEmoji(reaction)}
        </span>
      ))}
    </div>
  );
};
