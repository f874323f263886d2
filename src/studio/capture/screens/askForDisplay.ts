import type { Store, StudioState } from '../../runtime';

export type AskingStudio = { store: Pick<Store<StudioState>, 'getState'>; addLog: (line: string) => void };

/**
 * Lets the operator choose in the browser's own dialog. In a webinar only a tab keeps its sound: the sound of the whole
 * computer would include the voices of the room.
 */
export const askForDisplay = async (
  mediaDevices: MediaDevices,
  { store, addLog }: AskingStudio,
  wanted: DisplayMediaStreamOptions,
): Promise<MediaStream> => {
  const isWebinar = store.getState().system === 'varbinar';
  const offered = isWebinar
    ? { ...wanted, systemAudio: 'exclude', windowAudio: 'exclude' }
    : { systemAudio: 'include', windowAudio: 'window', ...wanted };
  // Otherwise the browser would switch to the shared tab.
  const controller = 'CaptureController' in globalThis && new CaptureController();
  if (controller) controller.setFocusBehavior('no-focus-change');
  const stream = await mediaDevices.getDisplayMedia({
    ...offered,
    selfBrowserSurface: 'exclude',
    ...(controller && { controller }),
  } as DisplayMediaStreamOptions);
  const isTab = stream.getVideoTracks()[0]?.getSettings().displaySurface === 'browser';
  if (!isWebinar || isTab) return stream;
  // Older browsers ignore the options that leave out the sound.
  for (const track of stream.getAudioTracks()) {
    track.stop();
    stream.removeTrack(track);
  }
  addLog("[screen] webinar: a window or screen shares no sound from the browser - only a tab's own sound");
  return stream;
};
