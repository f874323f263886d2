/*
 * Connects one monitor, Preview or Program, to the studio state and wraps it in its context menu.
 * The frame receives the content for both monitors together with the bus.
 */
import { isSceneBlank } from '../../composition';
import { PreviewCanvas, VeroAudioPlayers } from '../../editor';
import { ProgramPane } from '../../program';
import { isHoldingWebinar, useStudio } from '../../runtime';
import { useSourceDialogs } from '../../sources';
import { StageFrame } from '../cards';
import { StageContextMenu } from '../windows/StageContextMenu';
import { type Bus, useBusTally, useSceneBeforeBlank } from './StageBar';

export const Stage = ({ bus }: { bus: Bus }) => {
  const isPortrait = useStudio((state) => state.quality.orientation === 'portrait');
  const hasSources = !useStudio(isSceneBlank);
  // Several props call hooks inline, so they must stay unconditional and in a fixed order. The
  // audio players belong to the program content, next to its picture.
  return (
    <StageContextMenu bus={bus}>
      <StageFrame
        bus={bus}
        tally={useBusTally(bus)}
        isPortrait={isPortrait}
        hasSources={hasSources}
        sceneOnVero={useSceneBeforeBlank()}
        isSeenByRoom={useStudio(isHoldingWebinar)}
        onAddSource={useSourceDialogs().actions.openAddSource}
        previewContent={<PreviewCanvas />}
        programContent={
          <>
            <ProgramPane />
            <VeroAudioPlayers />
          </>
        }
      />
    </StageContextMenu>
  );
};
