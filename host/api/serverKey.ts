import { fieldsOf, firstText } from '../../bridge/reading';

export type ServerKey = (options?: { force?: boolean }) => Promise<string>;

export const extractVarNeloKey = (answer: unknown): string => {
  const { key, varNeloKey, varneloKey, apiKey, data } = fieldsOf(answer);
  return firstText(answer, key, varNeloKey, varneloKey, apiKey, data, fieldsOf(data).key);
};

/**
 * The key that a server requires with every call. It is kept in memory only, and concurrent callers share one request
 * for it.
 */
export const createServerKey = (fetchKey: () => Promise<unknown>, emptyMessage: string): ServerKey => {
  let cached = '';
  let inFlight: Promise<string> | undefined;

  const fetchAgain = async () => {
    const key = extractVarNeloKey(await fetchKey());
    if (!key) throw new Error(emptyMessage);
    cached = key;
    return key;
  };

  return ({ force = false } = {}) => {
    if (!force && cached) return Promise.resolve(cached);
    if (!force && inFlight) return inFlight;
    const flight = fetchAgain().finally(() => {
      if (inFlight === flight) inFlight = undefined;
    });
    inFlight = flight;
    return flight;
  };
};
