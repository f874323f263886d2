import { asList, asText, type Fields } from '../http/fields';

const TYPES = ['comment', 'gift', 'reaction', 'share'];
const MOST_AT_ONCE = 200;
const MOST_KEPT = 5000;
const MOST_READ = 50;

const keyOf = ({ platform, externalId }: Fields): string => `${asText(platform) || 'unknown'} ${asText(externalId)}`;

/**
 * The audience's comments on a production's broadcast, each kept once. There may be a hundred a second, so they are not
 * written to the disk.
 */
export const createVeroComments = () => {
  const kept = new Map<string, Map<string, Fields>>();
  return {
    /** Returns the number of new ones. */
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
    /** The newest comments, which guests of a webinar read among their own messages. */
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
