import { Plus } from 'lucide-react';
import type { ReactNode } from 'react';
import { Button, classes, EmptyState } from '../../../ui';

type StageFrameProps = {
  bus: 'preview' | 'program';
  previewContent: ReactNode;
  programContent: ReactNode;
  isPortrait: boolean;
  /** The Preview canvas holds something. */
  hasSources: boolean;
  onAddSource: () => void;
  /** In a layout that gives the frame its size. */
  isSizedOutside?: boolean;
};

/** The picture of a bus in its own shape, as large as the panel allows. An empty Preview invites a first source. */
export const StageFrame = ({
  bus,
  previewContent,
  programContent,
  isPortrait,
  hasSources,
  onAddSource,
  isSizedOutside = false,
}: StageFrameProps) => (
  <div className="stage__place">
    <div
      className={classes(
        'stage__frame',
        isPortrait && 'stage__frame--portrait',
        isSizedOutside && 'stage__frame--free',
      )}
    >
      {bus === 'preview' ? previewContent : programContent}
      {bus === 'preview' && !hasSources && (
        <div className="stage__prompt">
          <EmptyState
            icon={Plus}
            title="Build your first scene"
            text="Add a camera, screen share, video, image, text or web overlay to begin."
          >
            <Button kind="main" onClick={onAddSource}>
              Add source
            </Button>
          </EmptyState>
        </div>
      )}
    </div>
  </div>
);
