/*
 * Shows a remote guest on the canvas, in a box that can be selected and dragged. The guest's relay
 * and the tile mode give a look, which decides between a painted tile for a camera that is off and
 * the video. The video part has its own cases: a notice while no picture has arrived, a shared
 * screen over its own backdrop, or a camera picture with an optional name. Tile and name are
 * painted on a Surface with the shared drawing functions.
 */
import { UserRound } from 'lucide-react';
import { useCallback, useEffect, useState } from 'react';
import { loadStrangersPicture } from '../../../strangersPictures';
import { friendlyConnectionError } from '../../../ui';
import { mediaOwnerIdOf, normalizeCrop } from '../../composition';
import {
  type DrawingContext,
  drawInTile,
  drawNameLabel,
  drawRemoteNameTile,
  type GuestLook,
  mirroredCrop,
} from '../../drawing';
import { SourcePicture, useSourceSize } from '../../feeds';
import { type GuestRelay, guestInLayer, guestLookOf, isSharedScreen } from '../../remote';
import { useStudio } from '../../runtime';
import { GuestMutedBadge } from '../../sound';
import { useSeenLayer } from '../seenLayer';
import type { ShownLayer } from '../shownLayers';
import { LayerBox } from './LayerBox';
import { LayerNotice } from './LayerNotice';
import { Surface } from './Surface';
import { TileFrame } from './TileFrame';

type Size = { w: number; h: number };
type TileProps = Pick<GuestLook, 'name' | 'nameOnly' | 'pictureUrl'> & Size;

/** The same tile as on Vero. */
const GuestTile = ({ name, nameOnly, pictureUrl, w, h }: TileProps) => {
  // Stays undefined while the picture loads and after a failure, and the tile is then drawn
  // without it.
  const [loaded, setLoaded] = useState<HTMLImageElement>();
  useEffect(() => {
    // Without this, a guest with a new picture would be shown with the former one until the new
    // one has loaded.
    setLoaded(undefined);
    if (!pictureUrl) return;
    let isGone = false;
    const load = async () => {
      const image = Object.assign(new Image(), { src: await loadStrangersPicture(pictureUrl) });
      // Waits until the picture is decoded, so that its natural size is known and drawing it does
      // not have to wait.
      await image.decode();
      // A slow load may end after the address has changed or the tile has gone, and must not
      // replace the newer picture.
      if (!isGone) setLoaded(image);
    };
    load().catch(() => {});
    return () => {
      isGone = true;
    };
  }, [pictureUrl]);
  // Gets a new identity when something that it paints changes, so whatever is drawn here belongs
  // in the dependencies.
  const draw = useCallback(
    (context: DrawingContext, scale: number) => {
      // The tile is laid out in its own units and painted larger: at a scale of 2, a tile of 320
      // by 180 fills 640 by 360.
      const picture = loaded && { image: loaded, width: loaded.naturalWidth, height: loaded.naturalHeight };
      drawInTile(context, { x: 0, y: 0, w: w * scale, h: h * scale }, { w, h }, (box) =>
        drawRemoteNameTile(context, box, { name, nameOnly, ...(picture && { picture }) }),
      );
    },
    [name, nameOnly, loaded, w, h],
  );
  return <Surface width={w} height={h} label={name ? `${name} - camera off` : 'Camera off'} draw={draw} />;
};

const NameLabel = ({ name, w, h }: Size & { name: string }) => {
  const draw = useCallback(
    (context: DrawingContext, scale: number) => {
      drawInTile(context, { x: 0, y: 0, w: w * scale, h: h * scale }, { w, h }, (box) =>
        drawNameLabel(context, box, name),
      );
    },
    [name, w, h],
  );
  return <Surface width={w} height={h} label={name} draw={draw} />;
};

const Picture = ({ layer, relay }: { layer: ShownLayer<'remote'>; relay: GuestRelay | undefined }) => {
  const { source } = useSeenLayer(layer);
  const mode = useStudio(({ remoteTileMode }) => remoteTileMode);
  const sourceId = mediaOwnerIdOf(source);
  const size = useSourceSize(sourceId);
  if (!size) {
    // A connection fault takes the place of the waiting text and turns the notice into an alert.
    const fault = friendlyConnectionError(relay?.subscribeError);
    const text = fault || 'Waiting for remote video';
    return <LayerNotice icon={UserRound} title={source.name} text={text} isAlert={Boolean(fault)} />;
  }
  // The same source is drawn twice: once to fill the box as a backdrop, and once on top as the
  // picture itself.
  if (relay && isSharedScreen(relay))
    return (
      <>
        <SourcePicture sourceId={sourceId} crop={source.crop} fit="cover" className="layer__backdrop" />
        <SourcePicture sourceId={sourceId} crop={source.crop} />
      </>
    );
  // Without a relay there is no look, and the video is shown unmirrored and without a name.
  const look = relay && guestLookOf(relay, mode);
  const crop = normalizeCrop(source.crop);
  return (
    <>
      <SourcePicture
        sourceId={sourceId}
        crop={look?.isMirrored ? mirroredCrop(crop) : crop}
        isMirrored={look?.isMirrored ?? false}
      />
      {look?.hasLabel && look.name && <NameLabel name={look.name} w={source.w} h={source.h} />}
    </>
  );
};

export const GuestLayer = ({ layer }: { layer: ShownLayer<'remote'> }) => {
  const { source } = useSeenLayer(layer);
  const { w, h } = source;
  const relay = useStudio((state) => guestInLayer(state, source));
  const mode = useStudio(({ remoteTileMode }) => remoteTileMode);
  // A camera that is off is settled before the video is asked for its size, so such a guest gets
  // the tile and not the waiting notice.
  const look = relay && guestLookOf(relay, mode);
  return (
    <LayerBox layer={layer}>
      {look?.isCameraOff ? <GuestTile {...look} w={w} h={h} /> : <Picture layer={layer} relay={relay} />}
      {!look?.hasBackdrop && <TileFrame box={source} />}
      {relay && <GuestMutedBadge relay={relay} className="layer__muted" />}
    </LayerBox>
  );
};
