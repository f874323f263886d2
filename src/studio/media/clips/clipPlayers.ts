import type { Feeds } from '../../feeds';
import type { SoundInput } from '../../sound';
import { type ClipPlayer, createClipPlayer } from '../player/clipPlayer';
import { addressOf } from '../reader/readFile';
import type { Transport } from '../transport/playback';

/** A disk that has hung for a moment is worth another try, a file that is damaged is not. */
const TRIES_AGAIN_AFTER_MS = 5000;

type Wanted = { id: string; filePath: string; hasPicture: boolean; hasSound: boolean };
type Running = { player: ClipPlayer; filePath: string; openedAtMs: number; close: () => void };

type Given = {
  feeds: Pick<Feeds, 'setTrack' | 'setResting'>;
  audienceOf: (id: string) => ReturnType<NonNullable<SoundInput['audience']>>;
  onEnded: (id: string) => void;
  /** Its code is a media element's. */
  onError: (id: string, code: number) => unknown;
  onNotStarted: (id: string, message: string) => void;
  createPlayer?: typeof createClipPlayer;
};

/** One player for each clip. Another file takes its place without a gap in the picture. */
export const createClipPlayers = (given: Given) => {
  const { feeds, audienceOf, onEnded, onError, onNotStarted, createPlayer = createClipPlayer } = given;
  const running = new Map<string, Running>();
  const tracks = new Map<string, MediaStreamTrack>();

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
        // Another file goes on from the last picture. A scene that begins waits for its own first one.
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
    // Its last picture stays until the new one is there, its sound does not.
    before?.player.stand();
    if (!wanted.hasPicture) leaveBefore();
    if (playing) player.start(positionSec);
    else player.stand(positionSec);
  };

  const reopen = (id: string) => {
    const one = running.get(id);
    if (one) one.filePath = '';
  };

  return {
    get: (id: string): ClipPlayer | undefined => running.get(id)?.player,
    /** One that comes back begins with its new picture, not with the one at which it was left. */
    setSeen: (id: string, isSeen: boolean) => {
      const track = tracks.get(id);
      if (track) feeds.setResting(track, !isSeen);
      running.get(id)?.player.setSeen(isSeen);
    },
    ids: (): string[] => [...running.keys()],
    /** Opens what is not open, or plays another file. */
    ensure: (wanted: Wanted, state: () => Transport) => {
      if (running.get(wanted.id)?.filePath !== wanted.filePath) open(wanted, state());
    },
    /** What could not be read is opened anew the next time. */
    reopen,
    /** The same, unless that has just been tried. */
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
