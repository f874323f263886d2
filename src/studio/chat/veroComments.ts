/*
 * Turns chat items into webinar comments, skips those already remembered and queues the rest. A
 * timer then sends a batch, and the end of that sending schedules the next while comments are
 * left. The queue belongs to one production at a time, and no timer starts during a sending.
 */
import type { VeroComment } from '../../../bridge/guests/production';
import type { ChatItem } from '../program';

const TYPES = ['comment', 'gift', 'reaction', 'share'] as const;
const BATCH_MS = 1000;
const MOST_AT_ONCE = 200;
const MOST_REMEMBERED = 2000;

/** A chat item in the form that a webinar shows. Gives nothing for a kind that webinars do not have. */
const toWebinarComment = (item: ChatItem): VeroComment | undefined => {
  const id = item.id.trim();
  // A blank type counts as a comment. A type outside the list gives undefined, and the item is
  // dropped below.
  const type = TYPES.find((known) => known === (item.type.trim().toLowerCase() || 'comment'));
  // A gift may come without text.
  const text = item.value.trim() || (item.paidStars > 0 ? `⭐ ${item.paidStars} Stars` : '');
  if (!id || !type || !text) return undefined;
  const picture = item.profilePhotoUrl.trim();
  // An invalid timestamp gives NaN, which fails the check below, so toISOString is not reached,
  // where it would throw.
  const createdAt = new Date(item.timestamp);
  return {
    externalId: `${item.platformName.trim().toLowerCase() || 'unknown'}:${id}`,
    platform: item.platformName.trim().toLowerCase() || 'unknown',
    type,
    authorName: item.profileDisplayName.trim() || 'Viewer',
    ...(picture && { authorPictureUrl: picture }),
    text,
    ...(createdAt.getTime() > 0 && { createdAt: createdAt.toISOString() }),
  };
};

type Given = {
  send: (productionId: string, comments: VeroComment[]) => Promise<{ ok: boolean; message?: string } | undefined>;
  log: (line: string) => void;
};

/** Forwards the viewers' comments to a webinar, one batch a second and each comment once. */
export const createVeroCommentForwarder = ({ send, log }: Given) => {
  const remembered = new Set<string>();
  let batch = { productionId: '', comments: [] as VeroComment[] };
  let timer: ReturnType<typeof setTimeout> | undefined;
  let isSending = false;

  const flushSoon = () => {
    if (batch.comments.length > 0 && !timer && !isSending) timer = setTimeout(flush, BATCH_MS);
  };
  const flush = async () => {
    timer = undefined;
    isSending = true;
    const refused = (reason?: string) =>
      log(`[chat] live comments were not passed to the webinar: ${reason || 'unknown'}`);
    try {
      // Comments leave the queue before the answer comes, so a refused batch is logged and not
      // repeated. 450 waiting comments go as 200, 200 and 50.
      const answer = await send(batch.productionId, batch.comments.splice(0, MOST_AT_ONCE));
      if (answer?.ok === false) refused(answer.message);
    } catch (failure) {
      refused(failure instanceof Error ? failure.message : undefined);
    }
    isSending = false;
    flushSoon();
  };

  return {
    push: (productionId: string, items: readonly ChatItem[]): void => {
      if (productionId !== batch.productionId) batch = { productionId, comments: [] };
      for (const item of items) {
        const comment = toWebinarComment(item);
        const key = `${productionId}:${comment?.externalId}`;
        if (!comment || remembered.has(key)) continue;
        remembered.add(key);
        batch.comments.push(comment);
      }
      // A Set keeps insertion order, so the oldest keys go first: of 2050, the first 50.
      for (const key of [...remembered].slice(0, Math.max(0, remembered.size - MOST_REMEMBERED)))
        remembered.delete(key);
      flushSoon();
    },
    dispose: () => {
      clearTimeout(timer);
      // A sending under way still calls flushSoon when it ends; the empty queue keeps it from
      // starting another timer.
      batch.comments = [];
    },
  };
};
