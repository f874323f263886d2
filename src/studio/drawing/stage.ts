import { type Box, designFrameFor, frameRectInContainer, type Orientation, type Size } from '../composition';

/** The place of a design frame in an output, in the output's pixels. */
export type Stage = { orientation: Orientation; output: Size; frame: Box };

export const stageFor = (orientation: Orientation, output: Size): Stage => {
  const { left, top, width, height } = frameRectInContainer(output.width, output.height, orientation);
  return { orientation, output, frame: { x: left, y: top, w: width, h: height } };
};

/** Pixels for one unit of the design frame. */
export const scaleOfStage = ({ orientation, frame }: Stage): number => frame.w / designFrameFor(orientation).width;

export const exactBoxOnStage = (box: Box, stage: Stage): Box => {
  const scale = scaleOfStage(stage);
  return { x: stage.frame.x + box.x * scale, y: stage.frame.y + box.y * scale, w: box.w * scale, h: box.h * scale };
};

export const wholePixels = ({ x, y, w, h }: Box): Box => ({
  x: Math.round(x),
  y: Math.round(y),
  w: Math.max(1, Math.round(w)),
  h: Math.max(1, Math.round(h)),
});

/** In whole pixels. A layer keeps its size while it moves, so that its picture need not be scaled again. */
export const boxOnStage = (box: Box, stage: Stage): Box => wholePixels(exactBoxOnStage(box, stage));
