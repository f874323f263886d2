import { asList, asText, type Fields } from '../http/fields';

const TYPES = ['comment', 'gift', 'reaction', 'share'];
const MOST_AT_ONCE = 200;
const MOST_KEPT = 5000;
const MOST_READ = 50;

const keyOf = ({ platform, externalId }: Fields): string => `${asText(platform) || 'unknown'} ${asText(externalId)}`;

/**
 * What the audience of a production's broadcast says, once each. A hundred a second may come, so they stay off the
 * disk.
 */
export const createVeroComments = () => {
  const kept = new Map<string, Map<string, Fields>>();
  return {
    /** Gives the number of new ones. */
    add: (productionId: string, given: unknown): number => {
      const comments = kept.get(productionId) ?? new Map<string, Fields>();
      kept.set(productionId, comments);
      const isWhole = ({ externalId, type, text }: Fields) =>
        asText(externalId) !== '' && asText(text) !== '' && TYPES.includes(asText(type));
      const usable = asList(given).slice(0, MOST_AT_ONCE).filter(isWhole);
      const unknown = new Map(usable.map((comment) => [keyOf(comment), comment]));
      for (const key of unknown.keys()) if (comments.has(key)) unknown.delete(key);
      for (const [key, comment] of unknown) comments.set(key, comment);
      for (const key of [...comments.keys()].slice(0, Math.max(0, comments.size - MOST_KEPT))) comments.delete(key);
      return unknown.size;
    },
    /** The newest, as the guests of a webinar read them among their own. */
    messages: (productionId: string, after = '') => {
      const newest = [...(kept.get(productionId) ?? [])].slice(-MOST_READ);
      return newest
        .slice(newest.findIndex(([id]) => id === after) + 1)
        .map(([id, { authorName, platform, text, createdAt }]) => ({
          id,
          createdAt,
          body: text,
          sender: { name: `${asText(authorName) || 'Viewer'} (${asText(platform) || 'unknown'})`, role: 'viewer' },
        }));
    },
    forget: (productionId: string): void => {
      kept.delete(productionId);
    },
  };
};
