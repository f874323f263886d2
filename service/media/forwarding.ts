import {
  type BlockKind,
  createDestination,
  type Destination,
  type DestinationState,
  type RtmpDestination,
  type StreamStart,
} from './destination';
import type { TimedPicture, TimedSound } from './intake';
import { pictureBlock, soundBlock, streamStart } from './matroska';
import { FLV_START, flvPiece, isKeyPicture, isPicture, isSetup, type Piece } from './rtmp/flv';

/** 20 ms of silence in Opus. */
export const SILENCE = Buffer.from([0xfc, 0xff, 0xfe]);
const SILENCE_MS = 20;
/** An Opus decoder delays each sound by this much. */
const OPUS_DELAY_MS = 6.5;
/** Sound always arrives a little later than its picture. Beyond this, it counts as missing. */
const SOUND_IS_MISSING_AFTER_MS = 600;
const FILL_UNTIL_MS = 300;
/** A browser sends a key picture only on request, and viewers of the destinations need one to start. */
const KEY_PICTURE_EVERY_MS = 2000;

export const isSameTarget = (one: RtmpDestination, other: RtmpDestination): boolean =>
  one.destinationId === other.destinationId && one.server === other.server && one.streamKey === other.streamKey;

type Given = {
  video: { width: number; height: number; frameRate: number };
  onNeedsKeyFrame: () => void;
  onState: (destinationId: string, state: DestinationState) => void;
};

/** Sends one program to every selected address. A problem with one address does not affect the others. */
export const createForwarding = ({ video, onNeedsKeyFrame, onState }: Given) => {
  const openedAt = performance.now();
  const destinations = new Map<string, { target: RtmpDestination; destination: Destination }>();
  let parameterSets: Buffer | undefined;
  /** From an encoder: the data that a decoder needs before the first picture and the first sound. */
  const setups = new Map<number, Piece>();
  let lastPictureAt = -1;
  let lastSoundAt: number | undefined;
  let leaving: Promise<unknown> = Promise.resolve();

  const keyPictures = setInterval(() => {
    if (destinations.size > 0) onNeedsKeyFrame();
  }, KEY_PICTURE_EVERY_MS);

  const writeAll = (block: Buffer, kind: BlockKind) => {
    for (const { destination } of destinations.values()) destination.write(block, kind);
  };
  const kindOf = (piece: Piece): BlockKind => {
    if (!isPicture(piece) || isSetup(piece)) return 'needed';
    return isKeyPicture(piece) ? 'key picture' : 'picture';
  };
  const writeSound = (at: number, bytes: Buffer) => {
    // Drop sound that silence has already replaced: time must not go backwards.
    if (lastSoundAt === undefined || at <= lastSoundAt) return;
    lastSoundAt = at;
    writeAll(soundBlock(at, bytes), 'needed');
  };
  /** Platforms refuse a stream without sound, and FFmpeg would hold the picture back to wait for it. */
  const fillMissingSound = (pictureAt: number) => {
    lastSoundAt ??= pictureAt;
    if (pictureAt - lastSoundAt < SOUND_IS_MISSING_AFTER_MS) return;
    const from = Math.max(lastSoundAt + SILENCE_MS, pictureAt - SOUND_IS_MISSING_AFTER_MS);
    for (let at = from; at < pictureAt - FILL_UNTIL_MS; at += SILENCE_MS) writeSound(at, SILENCE);
  };

  const beginning = (): StreamStart | undefined => {
    if (setups.size > 0)
      return { format: 'flv', bytes: Buffer.concat([FLV_START, ...[...setups.values()].map(flvPiece)]) };
    return parameterSets && { format: 'matroska', bytes: streamStart({ ...video, parameterSets }) };
  };

  const add = (target: RtmpDestination) => {
    const { destinationId } = target;
    const destination = createDestination({
      ...target,
      streamStart: beginning,
      onNeedsKeyFrame,
      onState: (state) => onState(destinationId, state),
    });
    destinations.set(destinationId, { target, destination });
  };

  return {
    picture: ({ atMs, isKey, bytes, parameterSets: found }: TimedPicture) => {
      if (found.length > 0) parameterSets = found;
      lastPictureAt = Math.max(lastPictureAt + 1, Math.round(atMs - openedAt));
      writeAll(pictureBlock(lastPictureAt, isKey, bytes), isKey ? 'key picture' : 'picture');
      fillMissingSound(lastPictureAt);
    },
    sound: ({ atMs, bytes }: TimedSound) => writeSound(Math.max(0, Math.round(atMs - openedAt - OPUS_DELAY_MS)), bytes),
    /** From an encoder, in place of a browser. */
    piece: (piece: Piece) => {
      if (isSetup(piece)) setups.set(piece.kind, piece);
      if (setups.size > 0) writeAll(flvPiece(piece), kindOf(piece));
    },
    setDestinations: (wanted: readonly RtmpDestination[]) => {
      const ending = [...destinations].filter(([, { target }]) => !wanted.some((other) => isSameTarget(other, target)));
      for (const [id] of ending) destinations.delete(id);
      for (const one of wanted) if (!destinations.has(one.destinationId)) add(one);
      onNeedsKeyFrame();
      leaving = Promise.all([leaving, ...ending.map(([, { destination }]) => destination.end())]);
    },
    end: async () => {
      clearInterval(keyPictures);
      await Promise.all([leaving, ...[...destinations.values()].map(({ destination }) => destination.end())]);
      destinations.clear();
    },
  };
};
