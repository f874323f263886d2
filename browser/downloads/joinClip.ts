/*
 * Copies the encoded packets of one or more recorded MP4 films into a single new file. Each run is
 * first read into memory and its decoder settings are compared with those of the first. Then the
 * packets are written run after run, in the given order, with their times moved. A run that cannot
 * be read makes the whole join fail.
 */
import {
  BlobSource,
  BufferTarget,
  EncodedAudioPacketSource,
  type EncodedPacket,
  EncodedPacketSink,
  EncodedVideoPacketSource,
  Input,
  type InputTrack,
  MP4,
  Mp4OutputFormat,
  Output,
} from 'mediabunny';

/** The film of one recorder. The part after `cutAtSeconds`, in that recorder's time, does not belong to the clip. */
export type Run = { film: Blob; cutAtSeconds?: number };

/**
 * The range includes `from` but not `until`, so a packet exactly at the cut is left out.
 */
const packetsOf = async (track: InputTrack, from: number, until: number): Promise<EncodedPacket[]> => {
  const found: EncodedPacket[] = [];
  for await (const packet of new EncodedPacketSink(track).packets())
    if (packet.timestamp >= from && packet.timestamp < until) found.push(packet);
  return found;
};

const readRun = async ({ film, cutAtSeconds = Number.POSITIVE_INFINITY }: Run) => {
  const input = new Input({ formats: [MP4], source: new BlobSource(film) });
  const picture = await input.getPrimaryVideoTrack();
  const sound = await input.getPrimaryAudioTrack();
  const pictureConfig = await picture?.getDecoderConfig();
  const soundConfig = await sound?.getDecoderConfig();
  // Decoding can only begin at a key packet, so the run starts there, and earlier sound is dropped
  // with the earlier pictures.
  const first = picture && (await new EncodedPacketSink(picture).getFirstKeyPacket());
  if (!first || !sound || !picture.codec || !sound.codec || !pictureConfig || !soundConfig)
    throw new Error('The replay buffer cannot be read.');
  const from = first.timestamp;
  const pictures = await packetsOf(picture, from, cutAtSeconds);
  const last = pictures.at(-1);
  // A cut run lasts until its cut, an uncut one until its last picture ends. With the first key
  // packet at 2 s and a cut at 2.5 s, `seconds` is 0.5.
  return {
    pictureConfig,
    soundConfig,
    pictureCodec: picture.codec,
    soundCodec: sound.codec,
    from,
    pictures,
    sounds: await packetsOf(sound, from, cutAtSeconds),
    seconds: (Number.isFinite(cutAtSeconds) || !last ? cutAtSeconds : last.timestamp + last.duration) - from,
  };
};
type ReadRun = Awaited<ReturnType<typeof readRun>>;

/** A file holds one set of decoder settings, so all runs must have the same. */
const readingOf = ({ pictureConfig, soundConfig }: ReadRun): string =>
  JSON.stringify([pictureConfig, soundConfig], (_name, value) =>
    value instanceof Uint8Array ? Array.from(value) : value,
  );

/** Makes an ordinary MP4 that starts at 0. Nothing is encoded again. */
export const joinClip = async (given: readonly Run[]): Promise<Blob> => {
  const runs = await Promise.all(given.map(readRun));
  const [first] = runs;
  // An empty list has no first run and is refused here too.
  if (!first || runs.some((run) => readingOf(run) !== readingOf(first))) throw new Error('The recorders differ.');

  const output = new Output({ format: new Mp4OutputFormat({ fastStart: 'in-memory' }), target: new BufferTarget() });
  const picture = new EncodedVideoPacketSource(first.pictureCodec);
  const sound = new EncodedAudioPacketSource(first.soundCodec);
  output.addVideoTrack(picture);
  output.addAudioTrack(sound);
  // Both tracks have to be added before the start, and packets can only follow after it.
  await output.start();

  let beginsAt = 0;
  for (const { from, pictures, sounds, seconds } of runs) {
    // With `from` at 2 and `beginsAt` at 0.5, a packet from 3 s moves to 1.5 s.
    const moved = (packet: EncodedPacket) => packet.clone({ timestamp: packet.timestamp - from + beginsAt });
    // A player reads picture and sound of the same moment from one place of the file.
    const waiting = sounds.values();
    let next = waiting.next();
    // `next` outlives each call, so the sound goes on where the previous picture left it. The
    // comparison uses the run's own times, before they are moved.
    const addSoundUntil = async (end: number) => {
      for (; next.value && next.value.timestamp <= end; next = waiting.next())
        await sound.add(moved(next.value), { decoderConfig: first.soundConfig });
    };
    for (const packet of pictures) {
      await addSoundUntil(packet.timestamp);
      await picture.add(moved(packet), { decoderConfig: first.pictureConfig });
    }
    // Writes the sound that is later than the last picture, which the loop has not reached.
    await addSoundUntil(Number.POSITIVE_INFINITY);
    // Picture and sound of the next run share this one offset, which keeps them in step.
    beginsAt += seconds;
  }
  await output.finalize();
  if (!output.target.buffer) throw new Error('The clip has no content.');
  return new Blob([output.target.buffer], { type: 'video/mp4' });
};
