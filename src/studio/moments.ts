import type { Moments } from './broadcast';
import type { Teleprompter } from './teleprompter';
import type { SceneClock } from './workspace';

/** Where the clock of the show and the speaker's text are, for the page that takes the place of this one on air. */
export const createMoments = (
  clock: Pick<SceneClock, 'state' | 'moment'>,
  teleprompter: Pick<Teleprompter, 'motion' | 'moment'>,
): Moments => ({
  read: () => ({ clock: clock.moment(), reading: teleprompter.moment() }),
  subscribe: (changed) => {
    const stops = [clock.state.subscribe(changed), teleprompter.motion.subscribe(changed)];
    return () => {
      for (const stop of stops) stop();
    };
  },
});
