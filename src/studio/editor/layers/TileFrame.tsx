/*
 * Puts an empty span over a tile as its frame while the remote tile mode is name-only, except
 * where the tile covers the whole design frame.
 */
import type { Box } from '../../composition';
import { tileCoversFrame, wholeOf } from '../../drawing';
import { useStudio } from '../../runtime';
import { usePane } from '../pane';

/** On a webinar's stage, people's tiles have a frame. */
export const TileFrame = ({ box }: { box: Box }) => {
  const { frame } = usePane();
  const hasFrames = useStudio(({ remoteTileMode }) => remoteTileMode.nameOnly);
  return hasFrames && !tileCoversFrame(box, wholeOf(frame)) && <span className="layer__frame" />;
};
