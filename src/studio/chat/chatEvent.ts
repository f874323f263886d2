import { fieldsOf } from '../../../bridge/reading';
import { listOf, type UnknownRecord } from '../composition';

/** An event of the media server about the audience, in one form for all server versions and platforms. */
export type ChatEvent = {
  viewerItems: UnknownRecord[];
  chatItems: UnknownRecord[];
  explicitReactionCount: number;
  explicitTotalViewers: number;
  /** True even if that total is 0. */
  hasTotalViewers: boolean;
};

const REACTION_COUNTS = ['reactionCount', 'reactionsCount', 'totalReactions', 'reaction_count', 'total_reactions'];
const VIEWER_COUNTS = ['viewerCount', 'totalViewers', 'viewer_count', 'total_viewers'];
const ALL_VIEWER_COUNTS = [...VIEWER_COUNTS, 'total', 'count'];

/** Reads a number, or a text that holds one. Everything else is 0. */
export const countOf = (value: unknown): number => {
  const count = typeof value === 'number' || typeof value === 'string' ? Number(value) : 0;
  return Number.isFinite(count) ? count : 0;
};

const largest = (record: UnknownRecord, names: readonly string[]): number =>
  Math.max(0, ...names.map((name) => countOf(record[name])));

/** The first list that has entries. Further lists hold the same entries under an older name. */
const listNamed = (layers: readonly UnknownRecord[], ...names: string[]): UnknownRecord[] => {
  const lists = layers.flatMap((layer) => names.map((name) => listOf(layer[name]).map(fieldsOf)));
  return lists.find(({ length }) => length > 0) ?? [];
};

export const parseChatPayload = (payload: unknown): ChatEvent => {
  const root = fieldsOf(payload);
  const data = fieldsOf(root.data);
  const inner = fieldsOf(root.payload);
  const layers = [root, data, inner];
  return {
    viewerItems: listNamed(layers, 'viewers', 'viewerData', 'viewer_data', 'viewerList'),
    chatItems: [
      ...listNamed(layers, 'chatData', 'chat_data', 'comments', 'messages'),
      ...listNamed(layers, 'reactions', 'reactionData', 'reaction_data'),
    ],
    explicitReactionCount: largest(root, REACTION_COUNTS),
    explicitTotalViewers:
      largest(root, ALL_VIEWER_COUNTS) ||
      Math.max(largest(data, VIEWER_COUNTS), largest(inner, VIEWER_COUNTS.slice(0, 2))),
    hasTotalViewers: layers.some((layer) => ALL_VIEWER_COUNTS.some((name) => layer[name] !== undefined)),
  };
};
