import { isDeviceRefusedError } from '../../devices/busyNotice';
import { CAMERA_REFUSED_ADVICE } from '../cameraTexts';

export type PreviewFailure = { title: string; advice?: string };
export type PreviewOutcome = { stream?: MediaStream; failure?: PreviewFailure };

const failureOf = (error: unknown): PreviewFailure => ({
  title: 'Camera preview is unavailable.',
  advice: isDeviceRefusedError(error)
    ? CAMERA_REFUSED_ADVICE
    : 'Start the virtual camera or close any other app using this camera, then try again.',
});

/**
 * Opens a camera for a preview, and returns a function that closes it. Closing waits until the camera has opened:
 * otherwise the next user would get it in the small size of the preview.
 */
export const openCameraPreview = (
  mediaDevices: MediaDevices | undefined,
  deviceId: string,
  show: (outcome: PreviewOutcome) => void,
  size: MediaTrackConstraints = {},
): (() => Promise<void>) => {
  let isClosed = false;
  // A system that blocks its cameras lists one without an id. Opening any camera then gives the error to show.
  const opening: Promise<PreviewOutcome> =
    mediaDevices
      ?.getUserMedia({ video: deviceId ? { ...size, deviceId: { exact: deviceId } } : true, audio: false })
      .then(
        (stream) => ({ stream }),
        (error) => ({ failure: failureOf(error) }),
      ) ??
    Promise.resolve({
      failure: { title: 'Studio cannot use cameras here. Open it in Chrome or Edge, or on the desktop.' },
    });

  void opening.then((outcome) => {
    if (isClosed) return;
    show(outcome);
    outcome.stream?.getVideoTracks()[0]?.addEventListener('ended', () => show({ failure: failureOf(undefined) }));
  });

  return async () => {
    isClosed = true;
    for (const track of (await opening).stream?.getTracks() ?? []) track.stop();
  };
};
