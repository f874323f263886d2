/*
 * Shows the tool named by the UI state in a floating frame, and nothing if no tool is open.
 */
import { useDeselectWhile, useStudioUi, useStudioUiState } from '../../selection';
import { type FloatRow, floatOf } from '../frame/surfaceTable';
import { SurfaceFloat } from './SurfaceFloat';

const OpenSurface = ({ content: Content, float }: FloatRow) => {
  useDeselectWhile(true);
  return (
    <SurfaceFloat title={float.title} size={float.size} onClose={useStudioUi().closeSurface}>
      <Content />
    </SurfaceFloat>
  );
};

/** Draws the tool that is open over the workspace. */
export const OperatorSurfaceHost = () => {
  const id = useStudioUiState(({ surface }) => surface);
  const row = id && floatOf(id);
  // The key gives each tool a fresh mount, so state inside one tool does not carry over when
  // another replaces it.
  return row && <OpenSurface key={id} {...row} />;
};
