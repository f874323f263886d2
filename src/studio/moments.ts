import type { Moments } from './broadcast';
import type { Media } from './media';
import type { Teleprompter } from './teleprompter';
import type { SceneClock } from './workspace';

/** The positions of the scene clock, the teleprompter and the clips, for a page that takes over the show. */
export const createMoments = (
  clock: Pick<SceneClock, 'state' | 'moment'>,
  teleprompter: Pick<Teleprompter, 'motion' | 'moment'>,
  media: Pick<Media, 'transports' | 'moment'>,
): Moments => ({
  read: () => ({ clock: clock.moment(), reading: teleprompter.moment(), clips: media.moment() }),
  subscribe: (changed) => {
    const stops = [clock.state, teleprompter.motion, media.transports].map(({ subscribe }) => subscribe(changed));
    return () => {
      for (const stop of stops) stop();
    };
  },
});
