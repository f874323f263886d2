import { Fragment } from 'react';
import { createPortal } from 'react-dom';
import { type Box, offFrameRegions } from '../../composition';
import { useOutputScale, usePane } from '../pane';
import { distanceMarkers } from './placement';

const placed = ({ x, y, w, h }: Box) => ({ left: x, top: y, width: w, height: h });

/** `box` is in design units. */
export const Distances = ({ box }: { box: Box }) => {
  const { frame, scale } = usePane();
  const outputScale = useOutputScale();
  return distanceMarkers(box, frame, scale, outputScale).map(({ side, text, line, label }) => (
    <Fragment key={side}>
      <i className="selection__gap" data-side={side} style={placed(line)} />
      <span className="selection-distance" data-side={side} style={{ left: label.x, top: label.y }}>
        {text}
      </span>
    </Fragment>
  ));
};

/**
 * Marks the parts of a source that are outside the frame. They are also outside the panel, so the marks are children of
 * the page's body. `bounds` is in pixels.
 */
export const ClippedEdges = ({ bounds }: { bounds: Box }) => {
  const { place, origin } = usePane();
  const regions = offFrameRegions(bounds, place);
  if (regions.length === 0) return null;
  const { x, y } = origin();
  return createPortal(
    <div className="selection__clipped" style={{ left: x, top: y }}>
      {regions.map((region, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: a strip has nothing but its place.
        <i key={index} style={placed(region)} />
      ))}
    </div>,
    document.body,
  );
};
