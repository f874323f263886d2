import { useStore } from '../../../store';
import { useWebinar } from '../createWebinar';
import { roomReactionEmoji } from './roomTalk';

/** Depends only on the key, so a reaction rises straight up even when earlier ones disappear. */
const placeOf = (key: string): number => [...key].reduce((sum, letter) => sum + letter.charCodeAt(0) * 37, 0) % 80;

/** Reactions that rise over the stage as people send them. */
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
