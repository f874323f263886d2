import { useCallback, useEffect, useEffectEvent, useMemo, useState } from 'react';
import { intersectBoxes, textBoxOfHeight } from '../../composition';
import {
  type DrawingContext,
  drawTextSource,
  frameInBoxAxes,
  measureTextSource,
  textBoxHeight,
  textCover,
  wholeOf,
} from '../../drawing';
import { useCanvas, useSourceTransformActive } from '../../scenes';
import { useSourceDialogs } from '../../sources';
import { usePane } from '../pane';
import { useSeenLayer } from '../seenLayer';
import type { ShownLayer } from '../shownLayers';
import { LayerBox } from './LayerBox';
import { Surface } from './Surface';

/** A text that is taller than this many frames may need a larger canvas than a browser can create. */
const MOST_FRAMES = 4;
/** In design units. A font size is a whole number, so a box never holds its text exactly. */
const HEIGHT_SLACK = 2;

export const TextLayer = ({ layer }: { layer: ShownLayer<'text'> }) => {
  const { source } = useSeenLayer(layer);
  const { id, name, x, y, w, h, rotation = 0, content, style } = source;
  const { frame } = usePane();
  const { previewTextSourceBox, updateTextSourceBox } = useCanvas().actions;
  const { editTextSource } = useSourceDialogs().actions;
  const isTransforming = useSourceTransformActive(layer.key);
  const [measured, setMeasured] = useState<{ by: unknown; height: number }>();

  const draw = useCallback(
    function drawText(context: DrawingContext, scale: number) {
      const text = { box: { x: 0, y: 0, w, h }, content, style };
      // A text without words keeps its box, so that it can still be selected.
      const height = drawTextSource(context, text, scale) ? textBoxHeight(measureTextSource(context, text), style) : h;
      setMeasured({ by: drawText, height });
    },
    [w, h, content, style],
  );

  const isHuge = h > frame.height * MOST_FRAMES;
  /** The visible part of a huge text. Other texts are drawn whole, so that they need no new drawing while they move. */
  const seen = useMemo(() => {
    if (!isHuge) return undefined;
    const part = frameInBoxAxes(wholeOf(frame), { x, y, w, h }, rotation);
    return { ...part, x: part.x - x, y: part.y - y };
  }, [isHuge, frame, x, y, w, h, rotation]);
  const coverOf = useCallback(
    (context: DrawingContext) => {
      const cover = textCover(context, { box: { x: 0, y: 0, w, h }, content, style });
      return seen ? (intersectBoxes(cover, seen) ?? { x: 0, y: 0, w: 0, h: 0 }) : cover;
    },
    [w, h, content, style, seen],
  );

  const needed = measured?.by === draw ? measured.height : h;
  const fitHeight = useEffectEvent((height: number) => {
    const box = textBoxOfHeight(source, height, frame);
    // While a slider of the text's dialog is held, the style is a preview, and so is the height that follows from it.
    if (source === layer.source) updateTextSourceBox(id, box);
    else previewTextSourceBox(id, box);
  });
  useEffect(() => {
    if (!isTransforming && Math.abs(needed - h) > HEIGHT_SLACK) fitHeight(needed);
  }, [isTransforming, needed, h]);

  return (
    <LayerBox layer={layer} onDoubleClick={() => editTextSource(id)}>
      <Surface width={w} height={h} label={content.trim() || name} draw={draw} coverOf={coverOf} />
    </LayerBox>
  );
};
