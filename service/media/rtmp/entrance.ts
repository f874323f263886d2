import { Readable } from 'node:stream';
import { FLV_START, flvPiece, isKeyPicture, isPicture, isSetup, type Piece } from './flv';

/** A viewer with this much unread data will not catch up. */
const LARGEST_BACKLOG = 16 * 1024 * 1024;

const PICTURE_MS = 33;

/** How long an encoder that has lost its connection keeps its place before another computer. */
const PLACE_KEPT_MS = 20_000;

/** `address` is that of its computer. */
export type Sender = { address: string; end: () => void };
/** Gets each piece, until it returns false. */
type Follower = (piece: Piece) => boolean;

/**
 * The place that one encoder sends to. The latest connection from the same computer takes it over, because an encoder
 * often returns before its old connection counts as lost. Other computers wait until it has stopped: two encoders that
 * both return would throw each other off the air.
 */
export const createEntrance = () => {
  let sender: Sender | undefined;
  let holder: { address: string; seenAtMs: number } | undefined;
  let state: 'waiting' | 'receiving' | 'offline' = 'waiting';
  const setups = new Map<number, Piece>();
  /** Everything since the last key picture, so that a new viewer sees a picture at once. */
  let recent: Buffer[] = [];
  let recentBytes = 0;
  const viewers = new Set<Readable>();
  const followers = new Set<Follower>();
  /** Each new sender starts its time again. For followers, the time goes on. */
  let toldUntilMs = 0;
  let laterByMs: number | undefined = 0;
  const inFollowersTime = (piece: Piece): Piece => {
    if (isSetup(piece)) return { ...piece, atMs: toldUntilMs };
    laterByMs ??= toldUntilMs + PICTURE_MS - piece.atMs;
    const atMs = Math.max(0, piece.atMs + laterByMs);
    toldUntilMs = Math.max(toldUntilMs, atMs);
    return { ...piece, atMs };
  };

  const forget = () => {
    recent = [];
    recentBytes = 0;
  };
  const leave = (leaving: Sender) => {
    if (leaving !== sender) return;
    sender = undefined;
    if (state === 'receiving') state = 'offline';
    setups.clear();
    forget();
    for (const viewer of viewers) viewer.push(null);
    viewers.clear();
  };
  const keep = (piece: Piece, bytes: Buffer) => {
    if (isSetup(piece)) {
      setups.set(piece.kind, piece);
      // Pictures of the old format cannot be decoded with the new setup.
      if (isPicture(piece)) forget();
      return;
    }
    if (isKeyPicture(piece)) forget();
    else if (recent.length === 0) return;
    recentBytes += bytes.length;
    if (recentBytes > LARGEST_BACKLOG) forget();
    else recent.push(bytes);
  };

  return {
    /**
     * Returns `undefined` while another computer has the place. Pieces that come after `leave`, or from a replaced
     * sender, are ignored.
     */
    take: (arriving: Sender) => {
      const isHeld = holder !== undefined && performance.now() - holder.seenAtMs < PLACE_KEPT_MS;
      if (isHeld && holder?.address !== arriving.address) return undefined;
      holder = { address: arriving.address, seenAtMs: performance.now() };
      const replaced = sender;
      if (replaced) leave(replaced);
      replaced?.end();
      sender = arriving;
      if (toldUntilMs > 0) laterByMs = undefined;
      return {
        receive: (piece: Piece) => {
          if (arriving !== sender || piece.bytes.length === 0) return;
          state = 'receiving';
          holder = { address: arriving.address, seenAtMs: performance.now() };
          const bytes = flvPiece(piece);
          keep(piece, bytes);
          const told = inFollowersTime(piece);
          for (const follower of followers) if (!follower(told)) followers.delete(follower);
          for (const viewer of viewers) {
            if (viewer.readableLength > LARGEST_BACKLOG) viewer.destroy();
            else viewer.push(bytes);
          }
        },
        leave: () => leave(arriving),
        /** The encoder has stopped, and will not return by itself. */
        stop: () => {
          if (arriving === sender) holder = undefined;
          leave(arriving);
        },
      };
    },
    /** Says whether media is awaited, arriving, or has ended. */
    state: () => state,
    /** Calls the follower with each piece, from one sender to the next. */
    follow: (follower: Follower) => {
      if ([...setups.values()].every(follower)) followers.add(follower);
    },
    /** The FLV stream of one sender. It starts when there is a sender, and ends when that sender leaves. */
    flv: (): Readable => {
      const viewer = new Readable({ read: () => {} });
      for (const bytes of [FLV_START, ...[...setups.values()].map(flvPiece), ...recent]) viewer.push(bytes);
      viewers.add(viewer);
      viewer.on('close', () => viewers.delete(viewer));
      return viewer;
    },
    end: () => {
      const last = sender;
      if (last) leave(last);
      last?.end();
      for (const viewer of viewers) viewer.push(null);
      viewers.clear();
    },
  };
};
export type Entrance = ReturnType<typeof createEntrance>;
