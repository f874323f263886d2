import { asList, asText, type Fields } from '../http/fields';
import { isOwnServer } from '../mediaApi/destinations';

const EMPTY_FOR_MS = 5000;
const STAYS_FOR_MS = 10_000;

type Listed = { destination: Fields; goneAt?: number };

/** The destinations of running broadcasts, as a service lists them that numbers them itself and is slow to notice. */
export const createDestinationLists = () => {
  const broadcasts = new Map<string, { since: number; listed: Map<string, Listed> }>();

  return {
    /** The operator's own servers come without an id that this service knows. */
    readCall: (body: Fields): Fields => {
      if (!Array.isArray(body.selectedDestinations)) return body;
      const selectedDestinations = asList(body.selectedDestinations).map((item) =>
        item.serverURL === undefined ? item : { ...item, destinationId: undefined },
      );
      return { ...body, selectedDestinations };
    },
    /** Nothing is listed at first, of several own servers only one, and what was taken out stays for a while. */
    bend: (live: Fields): Fields => {
      const streamId = asText(live.streamId);
      if (!streamId) return live;
      const now = performance.now();
      const { since, listed } = broadcasts.get(streamId) ?? { since: now, listed: new Map<string, Listed>() };
      broadcasts.set(streamId, { since, listed });
      const present = new Map(asList(live.destinations).map((one) => [asText(one.destinationId), one]));
      for (const [id, destination] of present) listed.set(id, { destination });
      for (const [id, { destination, goneAt = now }] of listed)
        if (!present.has(id)) listed.set(id, { destination, goneAt });
      const shown = [...listed.values()]
        .filter(({ goneAt = now }) => now - goneAt < STAYS_FOR_MS)
        .map(({ destination }) => destination);
      const firstOwn = shown.find((one) => isOwnServer(one));
      const destinations = shown.filter((one) => !isOwnServer(one) || one === firstOwn);
      return { ...live, destinations: now - since < EMPTY_FOR_MS ? [] : destinations };
    },
  };
};
