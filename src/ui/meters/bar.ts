/** A range of pixels along a meter, counted from its silent end. */
type Stretch = readonly [from: number, to: number];

/** A meter that is lit up to `end`, with a mark at the peak. */
export type Bar = { end: number; mark: Stretch };

export const barAt = (level: number, peak: number, length: number, markSize: number): Bar => {
  const markAt = Math.round(peak * length - markSize / 2);
  return {
    end: Math.round(level * length),
    mark: peak > 0 ? [Math.max(markAt, 0), Math.min(markAt + markSize, length)] : [0, 0],
  };
};

export const changedStretches = (before: Bar, now: Bar): Stretch[] => {
  const tip: Stretch = [Math.min(before.end, now.end), Math.max(before.end, now.end)];
  const hasMarkMoved = before.mark[0] !== now.mark[0] || before.mark[1] !== now.mark[1];
  return [tip, ...(hasMarkMoved ? [before.mark, now.mark] : [])].filter(([from, to]) => to > from);
};
