import { detectStudioRuntime } from '../../../config/studioRuntime';
import type { CameraSource } from '../../composition';
import type { StudioNotice } from '../../runtime';
import { isDeviceRefusedError } from '../devices/busyNotice';
import type { DeviceEntry } from '../state';

export const CAMERA_REFUSED_ADVICE =
  detectStudioRuntime() === 'desktop'
    ? 'Allow VarNelo to use the camera in the privacy settings of this computer, then try again.'
    : 'In the address bar, allow this page to use the camera. Then try again.';

export const failureMessage = (error: unknown): string =>
  (error instanceof Error && error.message) || 'failed to open camera';

export const cameraUnavailableNotice = (error: unknown): StudioNotice => {
  const advice = isDeviceRefusedError(error)
    ? CAMERA_REFUSED_ADVICE
    : 'It may have been disconnected, or its driver does not allow it to be opened again.';
  return {
    title: 'Camera unavailable',
    text: `VarNelo could not open the selected camera: ${failureMessage(error)}. ${advice}`,
  };
};

export const CAMERAS_REFUSED_NOTICE = cameraUnavailableNotice(new DOMException('Permission denied', 'NotAllowedError'));

const isOfSameCamera = (one: CameraSource, other: CameraSource): boolean =>
  one.deviceId === other.deviceId && one.deviceLabel === other.deviceLabel;

/** Names each camera once, however many layers show it. */
export const cameraDisconnectedNotice = (
  layers: readonly CameraSource[],
  nameOf: (layer: CameraSource) => string,
): StudioNotice => {
  const cameras = layers.filter((layer) => layers.find((other) => isOfSameCamera(other, layer)) === layer);
  const names = cameras.map((camera) =>
    camera.deviceLabel ? `${nameOf(camera)} (${camera.deviceLabel})` : nameOf(camera),
  );
  return {
    title: 'Camera Disconnected',
    text: `${names.join(', ')}: ${names.length === 1 ? 'its picture returns when it is' : 'their pictures return when they are'} plugged in.`,
  };
};

/** The reason why a layer has no picture. `dropped`: the track has just ended, and the camera is being opened again. */
export type CameraTrouble = 'dropped' | 'missing' | 'refused' | 'busy' | 'failed';

/** The reason why a camera is not in this list. A system that blocks its cameras lists one without an id. */
export const absenceFrom = (cameras: readonly DeviceEntry[]): CameraTrouble =>
  cameras.some(({ deviceId }) => !deviceId) ? 'refused' : 'missing';

/** Nobody has to do anything. */
export const isOpeningAgain = (camera: CameraSource): boolean => camera.error === troubleText('dropped', camera);

/** `hasSpare`: a camera of the same name is connected, and nobody knows where it belongs. */
export const troubleText = (trouble: CameraTrouble, { deviceLabel }: CameraSource, hasSpare = false): string => {
  const camera = deviceLabel ? `“${deviceLabel}”` : 'This camera';
  return {
    dropped: `${camera} has stopped and is being opened again.`,
    missing: hasSpare
      ? `Another ${camera} is connected. Press “Reconnect” if it belongs here.`
      : `${camera} is not connected. Its picture returns when it is plugged in.`,
    refused: `This computer blocks ${deviceLabel ? camera : 'this camera'}. ${CAMERA_REFUSED_ADVICE}`,
    busy: `${camera} is being used by another program. Its picture returns when it is free.`,
    failed: `${camera} could not be opened. Reconnect it to restore its live video.`,
  }[trouble];
};
