/*
 * Finds the front film that is active, playing and not looping on Vero, and turns its position
 * into remaining time. The text is read afresh through `TickingText`, so nothing here subscribes
 * to the stores.
 */
import { TickingText } from '../../../ui';
import { normalizeMediaMetadata, normalizeMediaPlaybackSettings, orderedLayerIds } from '../../composition';
import { useProgram } from '../../program';
import { isActive } from '../clips/clipUses';
import { useMedia } from '../createMedia';
import { formatMediaClock, isLooping, mediaPlaybackRange, rateOf } from '../transport/playback';

/** How long the film on Vero still plays, such as "0:38 left". Of several, the one in front counts. */
export const FilmTimeLeft = () => {
  const { onAir } = useProgram();
  const { transports, positionOf } = useMedia();
  const read = () => {
    const { composition } = onAir.getState();
    const order = orderedLayerIds(composition);
    // The sort is descending by layer order, so the highest index comes first.
    const film = composition.mediaSources
      .filter((clip) => clip.kind === 'video' && isActive(clip) && transports.getState()[clip.id]?.playing)
      .filter(({ settings }) => !isLooping(normalizeMediaPlaybackSettings(settings)))
      .sort((one, other) => order.indexOf(other.id) - order.indexOf(one.id))[0];
    if (!film) return '';
    const { durationSec } = normalizeMediaMetadata(film.metadata);
    const { endSec } = mediaPlaybackRange(normalizeMediaPlaybackSettings(film.settings), durationSec);
    // Dividing by the rate gives real time: an end at 60 s, a position of 22 s and rate 2 leave 19
    // s. Without a known end the text stays empty.
    return endSec > 0 ? `${formatMediaClock((endSec - positionOf(film)) / rateOf(film))} left` : '';
  };
  return <TickingText className="film-left" read={read} />;
};
