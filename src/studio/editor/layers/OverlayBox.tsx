/*
 * Paints an overlay with the painter for its id, in a box on the canvas.
 */
import { useCallback } from 'react';
import { OVERLAY_DESIGN_SIZES } from '../../composition';
import { type DrawingContext, OVERLAY_PAINTERS } from '../../drawing';
import { chatInPicture } from '../../program';
import { useStudio } from '../../runtime';
import { useSeenLayer } from '../seenLayer';
import type { ShownLayer } from '../shownLayers';
import { LayerBox } from './LayerBox';
import { Surface } from './Surface';

export const OverlayBox = ({ layer }: { layer: ShownLayer<'overlay'> }) => {
  const { id, name, w, h } = useSeenLayer(layer).source;
  // Other overlays select undefined, so a new chat message does not render or paint them again.
  const chat = useStudio((state) => (id === 'chatBox' ? chatInPicture(state) : undefined));
  const draw = useCallback(
    (context: DrawingContext) => {
      // Painters work in the design size. On a canvas of 800 for a design width of 400, everything
      // is scaled by 2.
      const { width, height } = OVERLAY_DESIGN_SIZES[id];
      context.scale(context.canvas.width / width, context.canvas.height / height);
      OVERLAY_PAINTERS[id](context, width, height, chat ?? []);
    },
    [id, chat],
  );
  return (
    <LayerBox layer={layer}>
      <Surface width={w} height={h} label={name} draw={draw} />
    </LayerBox>
  );
};
