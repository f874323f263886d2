import { Monitor } from 'lucide-react';
import { useState, useSyncExternalStore } from 'react';
import { useTicks } from '../../../ui';
import { mapMirroredRegions, mirroredScreensStore, useIsMirroredScreen } from '../../capture';
import { type Box, intersectBoxes, type ScreenSource, type Size } from '../../composition';
import { usePane } from '../pane';
import { LayerNotice } from './LayerNotice';
import { croppedPictureStyle } from './picture';

/** A movement takes about as long to appear in the captured picture. */
const FOLLOWS_EVERY_MS = 50;

const boxOnPage = (element: Element): Box => {
  const { x, y, width: w, height: h } = element.getBoundingClientRect();
  return { x, y, w, h };
};

/** The visible part of every screen layer on the page. */
const screenLayersOnPage = () =>
  [...document.querySelectorAll('[data-layer^="screen:"]')].flatMap((layer) => {
    const seen = intersectBoxes(boxOnPage(layer), boxOnPage(layer.parentElement ?? layer));
    return seen ? { left: seen.x, top: seen.y, width: seen.w, height: seen.h } : [];
  });

type MirrorProps = { share: ScreenSource; size: Size };

/** Covers the places in the display's picture where Studio itself shows a screen. */
const Masks = ({ share, size }: MirrorProps) => {
  const { scale } = usePane();
  const [regions, setRegions] = useState<Box[]>([]);
  const { width, height } = size;

  // Layers, panels and the window can move, and no event reports all three.
  useTicks(FOLLOWS_EVERY_MS, () => {
    const placement = mirroredScreensStore.placement(share.desktopSourceId);
    const found = placement ? mapMirroredRegions(screenLayersOnPage(), placement, window, width, height) : [];
    if (JSON.stringify(found) !== JSON.stringify(regions)) setRegions(found);
  });

  return (
    <svg
      className="layer__picture layer__masks"
      viewBox={`0 0 ${width} ${height}`}
      style={croppedPictureStyle(share, size, scale, share.fillFrame ? 'cover' : 'contain')}
      aria-hidden
    >
      <path d={regions.map(({ x, y, w, h }) => `M${x} ${y}h${w}v${h}h${-w}z`).join('')} />
    </svg>
  );
};

/**
 * If the display with Studio's own window is shared, Preview would show itself again and again. This hides it in
 * Preview only: the picture that goes out stays whole.
 */
export const MirrorGuard = ({ share, size }: MirrorProps) => {
  const isMirrored = useIsMirroredScreen(share.desktopSourceId);
  const { subscribe, placement } = mirroredScreensStore;
  const isPlaced = useSyncExternalStore(subscribe, () => placement(share.desktopSourceId) !== null);
  if (!isMirrored) return null;
  if (isPlaced) return <Masks share={share} size={size} />;
  return (
    <LayerNotice
      icon={Monitor}
      title="This screen is being shared"
      text="Not shown here, so the Studio does not mirror itself. The broadcast shows it."
      label="This screen is shared - not shown here, so the Studio does not mirror itself"
    />
  );
};
