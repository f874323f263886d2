import { type Composition, isLayerSeen } from '../../composition';
import type { StudioState } from '../../runtime';
import { MASTER_CHANNEL } from '../../sound';
import { pause } from '../waiting';

const WITHIN_MS = 8000;
const LOOK_EVERY_MS = 100;

export type Sources = {
  program: Composition;
  channels: StudioState['channels'];
  /** The sources that deliver a picture, by id. */
  captured: () => Readonly<Record<string, unknown>>;
  carriesSound: () => boolean;
};

/**
 * A page that takes over opens all cameras, screens and microphones again. Waits until they deliver, but not for long:
 * the layer of a missing device says that it is missing.
 */
export const awaitSources = async ({ program, channels, captured, carriesSound }: Sources): Promise<void> => {
  const shown = [...program.cameraSources, ...program.screenShares].filter(isLayerSeen);
  const isHeard = Object.entries(channels).some(
    ([name, { muted, gain }]) => name !== MASTER_CHANNEL && !muted && gain > 0,
  );
  const isWhole = () => shown.every(({ id }) => id in captured()) && (!isHeard || carriesSound());
  const until = performance.now() + WITHIN_MS;
  while (!isWhole() && performance.now() < until) await pause(LOOK_EVERY_MS);
};
