import { useCallback, useEffect, useEffectEvent, useState } from 'react';
import { requestOfStudio } from '../../../config/windowEvents';
import { rotateCropAroundBox } from '../../composition';
import { type DrawingContext, drawTextSource, measureTextSource, textBoxHeight } from '../../drawing';
import { useStudioActions } from '../../runtime';
import { useSourceTransformActive } from '../../scenes';
import type { ShownLayer } from '../shownLayers';
import { LayerBox, useDraggedSource } from './LayerBox';
import { Surface } from './Surface';

/** In design units. A font size is a whole number, so a box never holds its text exactly. */
const HEIGHT_SLACK = 2;

export const TextLayer = ({ layer }: { layer: ShownLayer<'text'> }) => {
  const source = useDraggedSource(layer);
  const { id, name, w, h, content, style } = source;
  const { previewTextSourceBox, updateTextSourceBox } = useStudioActions();
  const isTransforming = useSourceTransformActive(layer.key);
  const [measured, setMeasured] = useState<{ by: unknown; height: number }>();

  const draw = useCallback(
    function drawText(context: DrawingContext, scale: number) {
      const text = { box: { x: 0, y: 0, w, h }, content, style };
      // A text without words keeps its box, so that it can still be taken.
      const height = drawTextSource(context, text, scale) ? textBoxHeight(measureTextSource(context, text), style) : h;
      setMeasured({ by: drawText, height });
    },
    [w, h, content, style],
  );

  const needed = measured?.by === draw ? measured.height : h;
  const fitHeight = useEffectEvent((height: number) => {
    // The first line of a turned text stays where it is.
    const { box } = rotateCropAroundBox(source, { box: { x: source.x, y: source.y, w, h: height } }, source.rotation);
    // While a slider of the text's dialog is held, the style is a preview, and so is the height that follows from it.
    if (source === layer.source) updateTextSourceBox(id, box);
    else previewTextSourceBox(id, box);
  });
  useEffect(() => {
    if (!isTransforming && Math.abs(needed - h) > HEIGHT_SLACK) fitHeight(needed);
  }, [isTransforming, needed, h]);

  return (
    <LayerBox layer={layer} onDoubleClick={() => requestOfStudio('varnelo:edit-text-source', { id })}>
      <Surface width={w} height={h} label={content.trim() || name} draw={draw} />
    </LayerBox>
  );
};
