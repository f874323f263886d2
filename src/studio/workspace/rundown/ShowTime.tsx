import { formatElapsed, TickingText } from '../../../ui';
import { useSceneClock } from './sceneClock';

/** The time since the show went on air, including recoveries. */
export const ShowTime = () => {
  const { showMs } = useSceneClock();
  return <TickingText read={() => formatElapsed(showMs() ?? 0)} />;
};
