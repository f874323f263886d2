import type { ScreenSource } from '../../composition';

/** The shared screen that a new one replaces: the newest with a picture, visible ones first. */
export const latestShare = (
  shares: readonly ScreenSource[],
  streamOf: (id: string) => MediaStream | null,
): ScreenSource | undefined => {
  const live = shares.filter(
    ({ id, unresolved }) =>
      !unresolved &&
      streamOf(id)
        ?.getVideoTracks()
        .some(({ readyState }) => readyState === 'live'),
  );
  return live.findLast(({ visible }) => visible !== false) ?? live.at(-1);
};
