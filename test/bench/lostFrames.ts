import type { StudioInPage } from '../harness/program';

/** Runs in the page: how many frames the program lacked. */
export const countLostFrames = async (
  { program }: StudioInPage,
  { fps, seconds }: { fps: number; seconds: number },
) => {
  const view = program.createProgramRenderer({ width: 1920, height: 1080, fps });
  const reader = new MediaStreamTrackProcessor({ track: view.track, maxBufferSize: 60 }).readable.getReader();
  const stamps: number[] = [];
  while (stamps.length < fps * seconds) {
    const { value } = await reader.read();
    if (!value) break;
    stamps.push(value.timestamp);
    value.close();
  }
  view.stop();
  // Frames are a fixed interval apart, so a step of two intervals means a lost frame.
  return stamps.slice(1).reduce((lost, at, index) => {
    const steps = Math.round(((at - (stamps[index] ?? at)) * fps) / 1e6);
    return lost + Math.max(0, steps - 1);
  }, 0);
};
