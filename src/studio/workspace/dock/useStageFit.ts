import { type RefObject, useLayoutEffect, useState } from 'react';
import { designFrameFor } from '../../composition';
import { useStudio } from '../../runtime';
import { stageFitHeights } from '../layout/layoutGeometry';
import type { DrawnNode } from './drawnTree';

const pixels = (text: string): number => Number.parseFloat(text) || 0;

const measure = (column: HTMLElement, pictureRatio: number): [number, number] | undefined => {
  const stage = column.firstElementChild;
  const picture = stage?.querySelector<HTMLElement>('[data-workspace-panel-id]');
  if (!stage || !picture) return undefined;
  const inset = getComputedStyle(picture);
  const handles = [...column.children].filter((child) => child.getAttribute('role') === 'separator');
  return stageFitHeights({
    columnHeight: column.clientHeight,
    handles: handles.reduce((sum, handle) => sum + handle.getBoundingClientRect().height, 0),
    chrome: stage.clientHeight - picture.clientHeight + pixels(inset.paddingTop) + pixels(inset.paddingBottom),
    pictureWidth: picture.clientWidth - pixels(inset.paddingLeft) - pixels(inset.paddingRight),
    pictureRatio,
  });
};

/** The heights at which the monitors show their pictures without black bars; undefined if the column is not fitted. */
export const useStageFit = (
  column: RefObject<HTMLElement | null>,
  isFitted: boolean,
  stage: DrawnNode | undefined,
): [number, number] | undefined => {
  const pictureRatio = useStudio(({ quality }) => {
    const { width, height } = designFrameFor(quality.orientation);
    return width / height;
  });
  const [heights, setHeights] = useState<[number, number]>();
  useLayoutEffect(() => {
    const element = column.current;
    if (!isFitted || !element || !stage) return setHeights(undefined);
    const measureAgain = () => {
      const next = measure(element, pictureRatio);
      // Ignores rounding, which would make the column measure itself forever.
      setHeights((held) =>
        held && next && Math.abs(held[0] - next[0]) < 1 && Math.abs(held[1] - next[1]) < 1 ? held : next,
      );
    };
    measureAgain();
    const observer = new ResizeObserver(measureAgain);
    observer.observe(element);
    return () => observer.disconnect();
    // `stage`: with one monitor instead of two, the heights differ at the same size of the column.
  }, [column, isFitted, stage, pictureRatio]);
  return isFitted ? heights : undefined;
};
