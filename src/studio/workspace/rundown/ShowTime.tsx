import { formatElapsed, TickingText } from '../../../ui';
import { useSceneClock } from './sceneClock';

/** How long the show has been on air, recoveries included. */
export const ShowTime = () => {
  const { showMs } = useSceneClock();
  return <TickingText read={() => formatElapsed(showMs() ?? 0)} />;
};
