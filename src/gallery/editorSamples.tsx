/*
 * Fills the workspace shell with things that are hard to reach by hand: a selected title, a camera
 * that has to reconnect and a finished drawing. `prepare` changes the runtime's store and canvas
 * directly, while the selection is made by a child, since it comes from a hook that needs the
 * shell around it.
 */
import { useEffect } from 'react';
import { patch } from '../store';
import { CAMERA_RECONNECT_MESSAGE } from '../studio/composition';
import { useStudio } from '../studio/runtime';
import { useCanvas } from '../studio/scenes';
import { useStudioUi } from '../studio/selection';
import { Shell } from './workspaceSamples';

/**
 * The empty device id, `enabled: false` and the error together describe a camera that keeps its
 * place in the scene without a device.
 */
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
/**
 * Forty points of a sine curve. x runs from 0.08 to 0.405 (0.08 + 39 / 120), and y stays within
 * 1/12 of 0.25, about 0.17 to 0.33.
 */
const WAVE = Array.from({ length: 40 }, (_, step) => ({ x: 0.08 + step / 120, y: 0.25 + Math.sin(step / 4) / 12 }));

const TitleSelected = () => {
  const { setSelectedElement } = useStudioUi();
  const id = useStudio((state) => state.textSources[0]?.id);
  // Selecting changes state, so it waits for an effect instead of happening during the render. It
  // runs again if the first title gets another id.
  useEffect(() => setSelectedElement(`text:${id}`), [setSelectedElement, id]);
  return null;
};

/** A selected title, a missing camera, a drawing, and the drawing tools. */
export const Editing = () => (
  <Shell
    prepare={(runtime) => {
      patch(runtime.store, { cameraSources: [MISSING_CAMERA] });
      const canvas = useCanvas.of(runtime).actions;
      canvas.addDrawingStroke({
        id: 'wave',
        tool: 'draw',
        brush: 'marker',
        color: '#ffb52e',
        size: 6,
        points: WAVE,
      });
      canvas.setDrawingTool('draw');
    }}
  >
    <TitleSelected />
  </Shell>
);
