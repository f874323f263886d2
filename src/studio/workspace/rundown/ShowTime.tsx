import { formatElapsed, TickingText } from '../../../ui';
import { useStore } from '../../runtime';
import { useSceneClock } from './sceneClock';

/** How long the show has been on air, recoveries included. */
export const ShowTime = () => {
  const since = useStore(useSceneClock().state, ({ showSince }) => showSince);
  return <TickingText read={() => formatElapsed(since === null ? 0 : performance.now() - since)} />;
};
