import { useEffect, useState } from 'react';
import { patch } from '../store';
import { CAMERA_RECONNECT_MESSAGE } from '../studio/composition';
import type { RunningStudio } from '../studio/createStudioRuntime';
import { StudioRuntimeProvider, useStudio } from '../studio/runtime';
import { useCanvas } from '../studio/scenes';
import { StudioUiProvider, useStudioUi } from '../studio/selection';
import { StudioShell } from '../studio/workspace';
import { createProduction } from './workspaceSamples';

const MISSING_CAMERA = {
  id: 'stage',
  name: 'Stage',
  deviceId: '',
  visible: true,
  enabled: false,
  error: CAMERA_RECONNECT_MESSAGE,
  x: 540,
  y: 40,
  w: 384,
  h: 216,
};
const WAVE = Array.from({ length: 40 }, (_, step) => ({ x: 0.08 + step / 120, y: 0.25 + Math.sin(step / 4) / 12 }));

const TitleSelected = () => {
  const { setSelectedElement } = useStudioUi();
  const id = useStudio((state) => state.textSources[0]?.id);
  useEffect(() => setSelectedElement(`text:${id}`), [setSelectedElement, id]);
  return null;
};

/** A selected title, a camera that is missing, a drawing, and the drawing tools. */
export const Editing = () => {
  const [runtime, setRuntime] = useState<RunningStudio>();
  useEffect(() => {
    const created = createProduction();
    patch(created.store, { cameraSources: [MISSING_CAMERA] });
    const canvas = useCanvas.of(created).actions;
    canvas.addDrawingStroke({
      id: 'wave',
      tool: 'draw',
      brush: 'marker',
      color: '#ffb52e',
      size: 6,
      points: WAVE,
    });
    canvas.setDrawingTool('draw');
    setRuntime(created);
    return created.dispose;
  }, []);
  if (!runtime) return null;
  return (
    <StudioRuntimeProvider runtime={runtime}>
      <StudioUiProvider>
        <StudioShell runtime={runtime} onLogout={() => {}} />
        <TitleSelected />
      </StudioUiProvider>
    </StudioRuntimeProvider>
  );
};
