import { randomBytes } from 'node:crypto';
import type { DataFile } from '../data/dataFile';
import type { Contribution, Invite, Message, Production } from './records';

type Tables = { productions: Production; invites: Invite; contributions: Contribution; messages: Message };
type Items = { [Table in keyof Tables]: Record<string, Tables[Table]> };
export type Content = Items & { streamSecret: string };

/** Kept so that guests who still ask are told that the production has ended. */
const ENDED_KEPT_MS = 24 * 60 * 60 * 1000;
/** As long as the Studio keeps the places of guests who are away. */
const AWAY_KEPT_MS = 36 * 60 * 60 * 1000;

const keep = <Item>(items: Record<string, Item>, isKept: (item: Item) => boolean): Record<string, Item> =>
  Object.fromEntries(Object.entries(items).filter(([, item]) => isKept(item)));

export const createStore = (openFile: (initial: Content) => DataFile<Content>) => {
  const file = openFile({
    streamSecret: randomBytes(32).toString('hex'),
    productions: {},
    invites: {},
    contributions: {},
    messages: {},
  });
  // Writes the secret to the disk, in case it has just been created.
  file.update((content) => content);

  const items = (): Items => file.read();

  return {
    streamSecret: () => file.read().streamSecret,
    all: <Table extends keyof Tables>(table: Table): Tables[Table][] => Object.values(items()[table]),
    find: <Table extends keyof Tables>(table: Table, id: string): Tables[Table] | undefined => {
      const found = items()[table];
      return Object.hasOwn(found, id) ? found[id] : undefined;
    },
    put: <Table extends keyof Tables>(table: Table, item: Tables[Table]): Tables[Table] => {
      file.update((content) => ({ ...content, [table]: { ...content[table], [item.id]: item } }));
      return item;
    },
    forgetOld: (): void =>
      file.update((content) => {
        const productions = keep(
          content.productions,
          ({ endedAt }) => !endedAt || Date.now() - Date.parse(endedAt) < ENDED_KEPT_MS,
        );
        const isKept = ({ productionId }: { productionId: string }) => Object.hasOwn(productions, productionId);
        // A production may last for years. People whom its host has removed stay out.
        const isOver = ({ endedAt, endReason }: Contribution) =>
          (endReason === 'left' || endReason === 'away' || endReason === 'host-gone') &&
          Date.now() - Date.parse(endedAt ?? '') > AWAY_KEPT_MS;
        return {
          ...content,
          productions,
          invites: keep(content.invites, isKept),
          contributions: keep(content.contributions, (one) => isKept(one) && !isOver(one)),
          messages: keep(content.messages, isKept),
        };
      }),
  };
};
export type Store = ReturnType<typeof createStore>;
