/*
 * Lets an RTMP encoder be the source of a broadcast. A new broadcast gets an entrance whose pieces
 * go to the media server under the broadcast's id, and the map keeps that entrance so that a
 * stream key leads back to it. The entrance of a Studio's input can feed a broadcast as well, but
 * it is not kept here.
 */
import type { SignedIn } from '../accounts/signIns';
import { createEntrance, type Entrance } from '../media/rtmp';
import type { Broadcast, Broadcasts, NewBroadcast } from './broadcasts';

/** Broadcasts that an encoder sends. They are forwarded like any other. */
export const createEncoderBroadcasts = ({ open, findRunning, media }: Broadcasts) => {
  /** By the id of the broadcast. */
  const entrances = new Map<string, { streamKey: string; entrance: Entrance }>();
  const forgetEnded = () => {
    for (const id of entrances.keys()) if (!findRunning(id)) entrances.delete(id);
  };

  return {
    open: async (signedIn: SignedIn, given: NewBroadcast): Promise<Broadcast> => {
      const broadcast = await open(signedIn, given);
      const entrance = createEntrance();
      entrance.follow((piece) => {
        const isRunning = media.receive(broadcast.id, piece);
        // Once the media server takes no more pieces for this id, the encoder is cut off.
        if (!isRunning) entrance.end();
        return isRunning;
      });
      forgetEnded();
      entrances.set(broadcast.id, { streamKey: broadcast.publishToken, entrance });
      return broadcast;
    },
    /** Sends the stream that a Studio already receives to an audience, too. */
    openFrom: async (entrance: Entrance, signedIn: SignedIn, given: NewBroadcast): Promise<Broadcast> => {
      const broadcast = await open(signedIn, given);
      // The entrance is not ended together with the broadcast here, because the Studio's input
      // goes on without it.
      entrance.follow((piece) => media.receive(broadcast.id, piece));
      return broadcast;
    },
    findEntrance: (streamKey: string): Entrance | undefined => {
      // Clears first, so that the key of an ended broadcast finds nothing.
      forgetEnded();
      return [...entrances.values()].find((one) => one.streamKey === streamKey)?.entrance;
    },
  };
};
export type EncoderBroadcasts = ReturnType<typeof createEncoderBroadcasts>;
