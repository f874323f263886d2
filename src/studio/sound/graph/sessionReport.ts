import type { MixerEngine } from './mixerEngine';

/**
 * Reports on the run of a graph, for developers. It holds only what is measured: `audioGaps` counts the times that an
 * input's samples came too late, `audioCorrections` the times that a backlog was left out, and `clockLosses` the times
 * that the whole mix stood still.
 */
export const createSessionReport = (
  engine: MixerEngine,
  clockSums: () => { clockLosses: number; clockLostMs: number },
) => {
  const startedAt = performance.now();
  return () => {
    const { gaps, skips, ...channels } = engine.diagnostics();
    const clock = clockSums();
    const failReasons = [
      ...(gaps > 0 ? [`${gaps} audio gap(s)`] : []),
      ...(skips > 0 ? [`${skips} audio correction(s)`] : []),
      ...(clock.clockLosses > 0 ? [`${clock.clockLostMs} ms of the mix lost`] : []),
    ];
    return {
      durationMs: Math.round(performance.now() - startedAt),
      renderedMs: Math.round(engine.context.currentTime * 1000),
      audioGaps: gaps,
      audioCorrections: skips,
      ...clock,
      ...channels,
      pass: failReasons.length === 0,
      failReasons,
    };
  };
};
export type SessionReport = ReturnType<ReturnType<typeof createSessionReport>>;
