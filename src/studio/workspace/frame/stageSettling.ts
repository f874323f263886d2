/*
 * Decides when a stage has come to rest by comparing a text signature of its sources between
 * calls. 800 ms without a change is enough, and 4000 ms after the start the answer is true
 * regardless, even while devices are awaited.
 */
import type { CanvasSource, Composition } from '../../composition';

const QUIET_MS = 800;
const LIMIT_MS = 4000;

type Stage = Pick<Composition, 'cameraSources' | 'screenShares' | 'remoteSources' | 'imageLayers' | 'mediaSources'>;

/**
 * Rounding hides drift below a pixel: 10.2 and 10.4 both give 10. Missing flags count as true, so
 * undefined turning into true is no change.
 */
const describe = ({ id, x, y, w, h, crop, visible, enabled }: CanvasSource): string =>
  `${id}:${[x, y, w, h].map((value) => Math.round(value || 0))}:${JSON.stringify(crop ?? null)}:${visible !== false}:${enabled !== false}`;

/** Changes when something on the stage moves, appears or disappears. */
export const stageSignature = (stage: Stage): string =>
  [
    ...stage.cameraSources.map(describe),
    ...stage.screenShares.map((share) => `${describe(share)}:${share.fillFrame === true}`),
    ...stage.remoteSources.map(describe),
    ...stage.imageLayers.map(describe),
    ...stage.mediaSources.map(describe),
  ].join('|');

/** Returns a function that tells when the restored sources have stopped moving. */
export const createStageWatch = (startedAt: number) => {
  let signature = '';
  let changedAt = startedAt;
  return (now: number, stage: Stage, isWaitingForDevices: boolean): boolean => {
    const next = stageSignature(stage);
    if (next !== signature || isWaitingForDevices) changedAt = now;
    signature = next;
    return now - changedAt >= QUIET_MS || now - startedAt >= LIMIT_MS;
  };
};
