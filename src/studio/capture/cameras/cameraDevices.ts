import { clamp } from '../../composition';
import type { OpenedCamera, OutputQuality } from '../../scenes';
import type { Capture, LayerCaptures } from '../layerCaptures';
import { isSameCamera } from '../restore/matchCameras';

export type CameraCapture = Capture & { camera: OpenedCamera };

/** The types of the browser do not know `resizeMode` yet. */
type CameraConstraints = MediaTrackConstraints & { resizeMode: 'none' };

/** Most cameras have a size of their own up to this side. */
const LONGEST_SIDE = 1920;

/**
 * Asks for the size of the output in 16:9, in both formats: in an upright one, the operator may still want to show the
 * sides. A camera that has another shape gives its whole picture (`resizeMode`), not the part that the browser would cut
 * out of it.
 */
export const cameraConstraints = ({ resolution, fps }: OutputQuality): CameraConstraints => {
  const sides = /^(\d+)x(\d+)$/.exec(resolution)?.slice(1).map(Number) ?? [1280, 720];
  const rate = Number.isFinite(fps) ? clamp(fps, 1, 60) : 30;
  return {
    width: { ideal: Math.max(...sides), max: LONGEST_SIDE },
    height: { ideal: Math.min(...sides), max: LONGEST_SIDE },
    resizeMode: 'none',
    frameRate: { ideal: rate, max: rate },
  };
};

const aspectOf = (track: MediaStreamTrack): number | undefined => {
  const { width, height } = track.getSettings();
  return width && height ? width / height : undefined;
};

const stopTracks = (stream: MediaStream) => {
  for (const track of stream.getTracks()) track.stop();
};

/** With an id, only this camera is opened, never another one. Without an id the system chooses. */
type Request = { deviceId: string; label?: string };

type Given = {
  mediaDevices: MediaDevices;
  captures: LayerCaptures;
  quality: () => OutputQuality;
  portOf: (deviceId: string) => string | undefined;
  onEnded: (capture: CameraCapture) => void;
};

/** Opens each camera once, however many layers show it. */
export const createCameraDevices = ({ mediaDevices, captures, quality, portOf, onEnded }: Given) => {
  const open = new Map<string, CameraCapture>();
  let isDisposed = false;

  const running = (deviceId: string): CameraCapture | undefined => {
    const capture = open.get(deviceId);
    return capture?.stream.getVideoTracks()[0]?.readyState === 'live' ? capture : undefined;
  };

  const requestStream = (deviceId: string): Promise<MediaStream> => {
    const exactly = deviceId ? { deviceId: { exact: deviceId } } : {};
    // Some drivers only accept their own size.
    const inAnySize = () => mediaDevices.getUserMedia({ video: deviceId ? exactly : true, audio: false });
    return mediaDevices
      .getUserMedia({ video: { ...cameraConstraints(quality()), ...exactly }, audio: false })
      .catch(inAnySize);
  };

  const adopt = (stream: MediaStream, requestedId: string): CameraCapture => {
    const [track] = stream.getVideoTracks();
    if (!track) {
      stopTracks(stream);
      throw new Error('it produced no video track');
    }
    const { deviceId: reportedId } = track.getSettings();
    const deviceId = reportedId || requestedId || `cam-${crypto.randomUUID().slice(0, 8)}`;
    // The same camera is already open: as the default, or by a second request at the same time.
    const earlier = running(deviceId);
    if (earlier) {
      stopTracks(stream);
      return earlier;
    }
    const ended = () => onEnded(capture);
    const capture: CameraCapture = {
      stream,
      camera: {
        deviceId,
        deviceLabel: track.label || undefined,
        devicePort: portOf(deviceId),
        aspect: aspectOf(track),
      },
      stop: () => {
        track.removeEventListener('ended', ended);
        stopTracks(stream);
        if (open.get(deviceId) === capture) open.delete(deviceId);
      },
    };
    track.addEventListener('ended', ended);
    open.set(deviceId, capture);
    return capture;
  };

  return {
    /**
     * Opens a camera and passes it to `take`, which attaches it to layers. If no layer shows it, it is closed again.
     */
    openCamera: async ({ deviceId, label = '' }: Request, take: (capture: CameraCapture) => void): Promise<void> => {
      const capture = running(deviceId) ?? adopt(await requestStream(deviceId), deviceId);
      const isWanted = !deviceId || isSameCamera(capture.camera, { deviceId, label });
      if (isWanted && !isDisposed) take(capture);
      if (captures.layersOf(capture).length === 0) capture.stop();
      if (!isWanted) throw new DOMException(`“${label}” is not connected`, 'NotFoundError');
    },
    openCameras: () => [...open.values()],
    /** Adapts open cameras to a new output size. A camera that cannot change stays as it is. */
    followQuality: async () => {
      const follow = async (capture: CameraCapture) => {
        const [track] = capture.stream.getVideoTracks();
        await track?.applyConstraints(cameraConstraints(quality())).catch(() => {});
        if (track) capture.camera = { ...capture.camera, aspect: aspectOf(track) };
      };
      await Promise.all([...open.values()].map(follow));
    },
    dispose: () => {
      isDisposed = true;
    },
  };
};
export type CameraDevices = ReturnType<typeof createCameraDevices>;
