import { statusOf } from './failures';

/** The answers of a service that accepts only the fields that it knows. */
const REFUSED_FIELDS = [400, 422];

/**
 * For requests with fields that not every service knows. If one is refused, it is sent once more without them. If that
 * works, later requests of this name leave them out at once.
 */
export const createExtraFields = () => {
  const refused = new Set<string>();
  return async <Given, Answer>(
    name: string,
    { full, plain }: { full: Given; plain: Given },
    send: (given: Given) => Promise<Answer>,
  ): Promise<Answer> => {
    if (refused.has(name)) return send(plain);
    try {
      return await send(full);
    } catch (failure) {
      if (!REFUSED_FIELDS.includes(statusOf(failure)) || JSON.stringify(full) === JSON.stringify(plain)) throw failure;
      const answer = await send(plain);
      refused.add(name);
      return answer;
    }
  };
};
