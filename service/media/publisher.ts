/*
 * Answers the offer of one publisher and returns what its owner needs: the answer, facts about the
 * picture, a key frame request and a way to close. Arriving tracks go straight to `incoming`,
 * which is therefore created before the peer.
 */
import { narrowOffer, profileOf, withBitrates } from './descriptions';
import { createIncoming, type Listeners } from './incoming';
import { answerOffer } from './peers';

/** The connection on which a program arrives. */
export const createPublisher = async (given: Listeners & { offer: string; maxBitrateKbps: number }) => {
  const { description, media } = narrowOffer(given.offer, 'sendonly');
  const incoming = createIncoming(given);
  const { peer, answer } = await answerOffer(description, (arriving) => arriving.onTrack(incoming.add)).catch(
    (error) => {
      // After a failure the caller gets no object to close, so `incoming` has to be ended here.
      incoming.end();
      throw error;
    },
  );
  const picture = media.find(({ kind }) => kind === 'picture');
  return {
    answer: withBitrates(answer, given.maxBitrateKbps),
    hasPicture: picture !== undefined,
    profile: profileOf(picture?.parameters ?? ''),
    askForKeyFrame: incoming.askForKeyFrame,
    close: () => {
      incoming.end();
      peer.close();
    },
  };
};
export type Publisher = Awaited<ReturnType<typeof createPublisher>>;
