import type { Feeds } from '../../feeds';
import type { SoundInput } from '../../sound';
import { type ClipPlayer, createClipPlayer } from '../player/clipPlayer';
import { addressOf } from '../reader/readFile';
import type { Transport } from '../transport/playback';

/**
 * An error this soon after opening the file means that it is damaged. A later one may be a disk that hung, so the file
 * is opened again.
 */
const TRIES_AGAIN_AFTER_MS = 5000;

type Wanted = { id: string; filePath: string; hasPicture: boolean; hasSound: boolean };
type Running = { player: ClipPlayer; filePath: string; openedAtMs: number; close: () => void };

type Given = {
  feeds: Pick<Feeds, 'setTrack' | 'setResting'>;
  audienceOf: (id: string) => ReturnType<NonNullable<SoundInput['audience']>>;
  onEnded: (id: string) => void;
  /** `code` is the error code of a media element. */
  onError: (id: string, code: number) => unknown;
  onNotStarted: (id: string, message: string) => void;
  createPlayer?: typeof createClipPlayer;
};

/** One player for each clip. If a clip gets another file, the new picture follows the old one without a gap. */
export const createClipPlayers = (given: Given) => {
  const { feeds, audienceOf, onEnded, onError, onNotStarted, createPlayer = createClipPlayer } = given;
  const running = new Map<string, Running>();
  const tracks = new Map<string, MediaStreamTrack>();
  /**
   * Clips whose player is being created. It publishes its track meanwhile, and whoever follows the tracks may ask for
   * the clip again.
   */
  const opening = new Set<string>();

  const open = (wanted: Wanted, { playing, positionSec }: Transport) => {
    const { id, filePath } = wanted;
    let before = running.get(id);
    const isCurrent = () => running.get(id) === opened;
    const leaveBefore = () => {
      before?.close();
      before = undefined;
    };
    const fail = (code: number) => isCurrent() && onError(id, code);
    const player = createPlayer({
      ...wanted,
      address: addressOf(filePath),
      isReplacing: before !== undefined,
      audience: () => audienceOf(id),
      onTrack: (track) => {
        // If the file was replaced, the last picture stays until the new one comes. A new clip waits for its own first
        // frame.
        feeds.setTrack(id, track, { isContinued: before !== undefined });
        tracks.set(id, track);
        leaveBefore();
      },
      onCuedTrack: (track) => isCurrent() && feeds.setTrack(`${id}:cue`, track),
      onFailed: () => fail(3),
      onEnded: () => isCurrent() && onEnded(id),
      onError: fail,
      onNotStarted: (message) => isCurrent() && onNotStarted(id, message),
    });
    const opened: Running = {
      player,
      filePath,
      openedAtMs: performance.now(),
      close: () => {
        leaveBefore();
        player.close();
      },
    };
    running.set(id, opened);
    // The old file's last picture stays until the new one is there. Its sound ends now.
    before?.player.pause();
    if (!wanted.hasPicture) leaveBefore();
    if (playing) player.start(positionSec);
    else player.pause(positionSec);
  };

  const reopen = (id: string) => {
    const one = running.get(id);
    if (one) one.filePath = '';
  };

  return {
    get: (id: string): ClipPlayer | undefined => running.get(id)?.player,
    /** A clip that comes back starts with a new frame, not with the one at which it was hidden. */
    setSeen: (id: string, isSeen: boolean) => {
      const track = tracks.get(id);
      if (track) feeds.setResting(track, !isSeen);
      running.get(id)?.player.setSeen(isSeen);
    },
    ids: (): string[] => [...running.keys()],
    /** Opens a player for the clip, or a new one if its file has changed. */
    ensure: (wanted: Wanted, state: () => Transport) => {
      if (opening.has(wanted.id) || running.get(wanted.id)?.filePath === wanted.filePath) return;
      opening.add(wanted.id);
      open(wanted, state());
      opening.delete(wanted.id);
    },
    /** The next `ensure` opens the file again. */
    reopen,
    /** The same, unless the file was opened only just now. Returns whether the next `ensure` opens it. */
    retry: (id: string): boolean => {
      const isWorthIt = performance.now() - (running.get(id)?.openedAtMs ?? 0) > TRIES_AGAIN_AFTER_MS;
      if (isWorthIt) reopen(id);
      return isWorthIt;
    },
    close: (id: string) => {
      running.get(id)?.close();
      running.delete(id);
      tracks.delete(id);
      feeds.setTrack(`${id}:cue`, null);
      feeds.setTrack(id, null);
    },
  };
};
