import { SERVER_COMPAT_APP_VERSION } from '../../../config/serverEnvironment';
import { watchLife } from '../../../workerLife';
import type { Attempt } from '../onAir/keepConnected';
import type { FromReader, ToReader } from './messages';

/** If the server ends its answer sooner, the connection counts as failed, so the next attempt waits. */
const STANDS_AFTER_MS = 1000;

export const UNREADABLE =
  'The RTMP input uses a format that Studio cannot decode. Set OBS video to H.264/AVC and audio to AAC, then reconnect the source.';
const ENDINGS = {
  refused: 'The RTMP input could not be opened. Refresh the source details and try again.',
  interrupted: 'The RTMP input was interrupted before its media could be decoded.',
  over: 'The encoder has stopped sending.',
  stalled: 'Nothing has come from the encoder for 8 seconds.',
};

type Given = Attempt & {
  address: string;
  authorization?: { scheme?: string; token?: string } | null;
  /** The caller stops the track, so it can keep the last picture after the connection has ended. */
  onPicture: (track: MediaStreamTrack) => void;
  /** The track ends with the connection. */
  onSound: (track: MediaStreamTrack) => void;
  onUnreadable: (isUnreadable: boolean) => void;
};

/** Starts a worker that reads a stream. Resolves when the server has answered, even if no encoder sends yet. */
export const readStream = ({ address, authorization, signal, lost, ...given }: Given): Promise<void> =>
  new Promise((stands, fails) => {
    const pictures = new MediaStreamTrackGenerator({ kind: 'video' });
    const sounds = new MediaStreamTrackGenerator<AudioData>({ kind: 'audio' });
    const worker = new Worker(new URL('./readerWorker.ts', import.meta.url), { type: 'module', name: 'encoder' });
    let isPictureGiven = false;
    let standing: ReturnType<typeof setTimeout> | undefined;
    const end = (reason: string) => {
      fails(new Error(reason));
      lost(reason);
    };
    const stopWatching = watchLife(worker, () => end(ENDINGS.interrupted));
    worker.onerror = () => end(ENDINGS.interrupted);
    worker.onmessage = ({ data }: MessageEvent<FromReader>) => {
      if (data.kind === 'ended') return end(ENDINGS[data.reason]);
      if (data.kind === 'unreadable') return given.onUnreadable(data.isUnreadable);
      if (data.kind === 'sound') return given.onSound(sounds);
      if (data.kind === 'open') {
        standing = setTimeout(stands, STANDS_AFTER_MS);
        return;
      }
      isPictureGiven = true;
      given.onPicture(pictures);
    };
    signal.addEventListener('abort', () => {
      clearTimeout(standing);
      stopWatching();
      worker.terminate();
      // The mixer notices that nothing comes any more.
      sounds.stop();
      if (!isPictureGiven) pictures.stop();
    });

    const { token, scheme = 'Bearer' } = authorization ?? {};
    const headers = {
      'x-app-version': SERVER_COMPAT_APP_VERSION,
      ...(token && { authorization: `${scheme} ${token}` }),
    };
    const job: ToReader = { address, headers, pictures: pictures.writable, sounds: sounds.writable };
    worker.postMessage(job, [job.pictures, job.sounds]);
  });
