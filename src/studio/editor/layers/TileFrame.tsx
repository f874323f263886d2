import type { Box } from '../../composition';
import { tileCoversFrame } from '../../drawing';
import { useStudio } from '../../runtime';
import { usePane } from '../pane';

/** On a webinar's stage, people's tiles have a frame. */
export const TileFrame = ({ box }: { box: Box }) => {
  const { width, height } = usePane().frame;
  const hasFrames = useStudio(({ remoteTileMode }) => remoteTileMode.nameOnly);
  return hasFrames && !tileCoversFrame(box, { x: 0, y: 0, w: width, h: height }) && <span className="layer__frame" />;
};
