/*
 * Shows screens, cameras, clips and web pages, whose pictures come from a feed under the id of
 * their media owner. The size of the feed's picture tells whether there is one: without it, a
 * notice stands in the box. What just one kind needs, such as the scale of a screen or the mute
 * badge of a camera, is laid over the shared picture.
 */
import { Film, Globe, MonitorOff, VideoOff } from 'lucide-react';
import { friendlyConnectionError } from '../../../ui';
import { mediaOwnerIdOf } from '../../composition';
import { SourcePicture, useSourceSize } from '../../feeds';
import { HostMutedBadge } from '../../sound';
import { useSourceDialogs } from '../../sources';
import { useSeenLayer } from '../seenLayer';
import type { ShownLayer } from '../shownLayers';
import { LayerBox } from './LayerBox';
import { LayerNotice } from './LayerNotice';
import { MirrorGuard } from './MirrorGuard';
import { PageLayer } from './PageLayer';
import { ScreenScale } from './ScreenScale';
import { TileFrame } from './TileFrame';

type Moving = ShownLayer<'screen' | 'camera' | 'media' | 'web'>;

/**
 * Clips and pages have no waiting text, so their notice shows just the name until there is a
 * fault.
 */
const WAITING = {
  screen: { icon: MonitorOff, text: 'Waiting for the screen' },
  camera: { icon: VideoOff, text: 'Waiting for the camera' },
  media: { icon: Film, text: undefined },
  web: { icon: Globe, text: undefined },
};

const SCREEN_IS_LOST = 'Reconnect this screen or window in the Sources panel.';

/** A source without a picture keeps its place, and shows its name and what is wrong. */
const NoPicture = ({ layer: { kind, source } }: { layer: Moving }) => {
  const { icon, text } = WAITING[kind];
  const isLost = kind === 'screen' && source.unresolved;
  // An error comes first, then a lost screen, then the waiting text. Only the first two make the
  // notice an alert.
  const fault = friendlyConnectionError(source.error) || (isLost ? SCREEN_IS_LOST : undefined);
  return <LayerNotice icon={icon} title={source.name} text={fault || text} isAlert={Boolean(fault)} />;
};

/** A layer whose picture comes frame by frame from a feed. */
export const MovingLayer = ({ layer }: { layer: Moving }) => {
  // The seen source goes into the boxes and the crop, while `layer.source` below keeps the type of
  // its kind. Where both are needed they are merged, and the seen values win.
  const { source } = useSeenLayer(layer);
  const { editMediaSource, editWebOverlay } = useSourceDialogs().actions;
  const sourceId = mediaOwnerIdOf(source);
  const frameSize = useSourceSize(sourceId);
  const share = layer.kind === 'screen' ? layer.source : undefined;
  const page = layer.kind === 'web' ? layer.source : undefined;

  const { id } = source;
  // For a screen or a camera this stays undefined, and a double click does nothing.
  const editClip = layer.kind === 'media' ? () => editMediaSource(id) : undefined;
  // A page that is interactive takes the mouse for itself.
  const edit = page ? () => page.interactive || editWebOverlay(id) : editClip;
  // An error covers the picture of a screen, camera or clip with the notice. A page that has a
  // picture keeps it, and PageLayer shows the fault instead; without a picture the page gets the
  // notice, so its fault does not appear twice.
  return (
    <LayerBox layer={layer} onDoubleClick={edit}>
      <SourcePicture
        sourceId={sourceId}
        crop={source.crop}
        fit={share?.fillFrame ? 'cover' : 'contain'}
        filters={'filters' in source ? source.filters : undefined}
        label={page && `${page.name} web overlay`}
      />
      {share && <ScreenScale box={source} native={frameSize} />}
      {share && frameSize && <MirrorGuard share={{ ...share, ...source }} size={frameSize} />}
      {(!frameSize || (source.error && !page)) && <NoPicture layer={layer} />}
      {layer.kind === 'camera' && <TileFrame box={source} />}
      {layer.kind === 'camera' && <HostMutedBadge className="layer__muted" />}
      {page && <PageLayer source={{ ...page, ...source }} hasPicture={frameSize !== undefined} />}
    </LayerBox>
  );
};
