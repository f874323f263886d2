import type { FromClip, ToClip } from '../reader/clipWorker';

export type PictureEvents = {
  /** The track that shows the clip from now on. */
  onTrack: (track: MediaStreamTrack) => void;
  /** A track that starts with the cued frame, or `null` if there is no cue any more. */
  onCuedTrack: (track: MediaStreamTrack | null) => void;
  onFailed: () => void;
};
type Given = PictureEvents & {
  address: string;
  /** The clip's previous picture stays until this one has its first frame. */
  isReplacing: boolean;
};

/** The page's side of the worker that reads a clip's picture. */
export const openClipPicture = ({ address, isReplacing, onTrack, onCuedTrack, onFailed }: Given) => {
  const worker = new Worker(new URL('../reader/clipWorker.ts', import.meta.url), { type: 'module', name: 'clip' });
  const tell = (message: ToClip, transfer: Transferable[] = []) => worker.postMessage(message, transfer);

  const first = new MediaStreamTrackGenerator({ kind: 'video' });
  let track: MediaStreamTrack = first;
  let cued: { fromSec: number; track?: MediaStreamTrack } | undefined;
  let isShown = !isReplacing;

  const publish = () => {
    isShown = true;
    onTrack(track);
  };
  worker.onmessage = ({ data }: MessageEvent<FromClip>) => {
    if (data.kind === 'failed') onFailed();
    else if (!isShown) publish();
  };
  worker.onerror = onFailed;
  tell({ kind: 'open', address, frames: first.writable }, [first.writable]);
  if (isShown) publish();

  const uncue = () => {
    if (!cued) return;
    tell({ kind: 'uncue' });
    if (cued.track) onCuedTrack(null);
    cued.track?.stop();
    cued = undefined;
  };

  return {
    tell,
    /** `isApart`: in a track of its own, so that a scene that goes on air starts with exactly this frame. */
    cue: (fromSec: number, isApart: boolean) => {
      uncue();
      if (!isApart) {
        cued = { fromSec };
        return tell({ kind: 'cue', fromSec });
      }
      const next = new MediaStreamTrackGenerator({ kind: 'video' });
      cued = { fromSec, track: next };
      tell({ kind: 'cue', fromSec, frames: next.writable }, [next.writable]);
      onCuedTrack(next);
    },
    uncue,
    /** Continues from a position, with the cued frames if they start there. */
    show: (fromSec: number) => {
      if (cued?.fromSec !== fromSec) return tell({ kind: 'show', fromSec });
      tell({ kind: 'start' });
      const before = track;
      const next = cued.track;
      cued = undefined;
      if (!next) return;
      track = next;
      publish();
      onCuedTrack(null);
      before.stop();
    },
    close: () => {
      worker.terminate();
      if (cued?.track) onCuedTrack(null);
      cued?.track?.stop();
      track.stop();
    },
  };
};
