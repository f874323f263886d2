/*
 * Picks the component for the kind of a layer. The memo compares source and level by identity, so
 * an edit has to replace the source object: one changed in place would not show.
 */
import { memo } from 'react';
import type { ShownLayer } from '../shownLayers';
import { GuestLayer } from './GuestLayer';
import { ImageLayer } from './ImageLayer';
import { MovingLayer } from './MovingLayer';
import { OverlayBox } from './OverlayBox';
import { TextLayer } from './TextLayer';

const LayerOfKind = ({ layer }: { layer: ShownLayer }) => {
  switch (layer.kind) {
    case 'image':
      return <ImageLayer layer={layer} />;
    case 'text':
      return <TextLayer layer={layer} />;
    case 'remote':
      return <GuestLayer layer={layer} />;
    case 'overlay':
      return <OverlayBox layer={layer} />;
    // Screens, cameras, clips and web pages share one component.
    default:
      return <MovingLayer layer={layer} />;
  }
};

/** An edit of one layer does not render the others again. */
export const Layer = memo(
  LayerOfKind,
  ({ layer: before }, { layer }) => before.source === layer.source && before.level === layer.level,
);
