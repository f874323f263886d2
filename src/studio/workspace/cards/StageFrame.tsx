import { Plus } from 'lucide-react';
import type { ReactNode } from 'react';
import { detectStudioRuntime } from '../../../config/studioRuntime';
import { Button, classes, EmptyState, type Tally } from '../../../ui';

const FIRST_SOURCES = {
  desktop: 'Add a camera, screen share, video, image, text or web overlay to begin.',
  web: 'Add a camera, screen share, image or text to begin.',
};

type StageFrameProps = {
  bus: 'preview' | 'program';
  previewContent: ReactNode;
  programContent: ReactNode;
  /** The color of the edge, for the picture's state on air. */
  tally?: Tally;
  isPortrait: boolean;
  /** Whether the Preview canvas has any source. */
  hasSources: boolean;
  /** The scene that stays on Vero while this canvas is empty, if the canvas goes on air without a TAKE. */
  sceneOnVero?: string;
  /** People in a webinar see this canvas. */
  isSeenByRoom?: boolean;
  onAddSource: () => void;
};

const promptOf = ({ sceneOnVero, isSeenByRoom }: Pick<StageFrameProps, 'sceneOnVero' | 'isSeenByRoom'>) => ({
  title: isSeenByRoom && !sceneOnVero ? 'The room sees an empty picture' : 'Build this scene',
  text: sceneOnVero
    ? `It goes on Vero with its first source. Until then “${sceneOnVero}” stays there.`
    : FIRST_SOURCES[detectStudioRuntime()],
});

/** The picture of a bus, as large as the panel allows. An empty Preview offers to add a first source. */
export const StageFrame = ({
  bus,
  previewContent,
  programContent,
  tally,
  isPortrait,
  hasSources,
  sceneOnVero,
  isSeenByRoom,
  onAddSource,
}: StageFrameProps) => (
  <div className="stage__place">
    <div className={classes('stage__frame', isPortrait && 'stage__frame--portrait')}>
      {bus === 'preview' ? previewContent : programContent}
      {bus === 'preview' && !hasSources && (
        <div className="stage__prompt">
          <EmptyState icon={Plus} {...promptOf({ sceneOnVero, isSeenByRoom })}>
            <Button kind="main" onClick={onAddSource}>
              Add source
            </Button>
          </EmptyState>
        </div>
      )}
      <div className="stage__edge" data-tally={tally} />
    </div>
  </div>
);
