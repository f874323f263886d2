import { createMp4Splitter } from '../../../bridge/media/mp4Pieces';
import { createStore } from '../runtime';
import { type FedFragment, fragmentSeconds, type Head } from './fragments';

/** The buffer's own recorder needs a picture or two to start. Without this wait, clips would have a gap there. */
const RECALL_MS = 60;

/** One recorder's output. Create it when the recorder starts: `startedAt` is its time 0 on the page's clock. */
export const createFeed = (mimeType: string) => {
  const isMp4 = mimeType.startsWith('video/mp4');
  const split = isMp4 ? createMp4Splitter().split : (chunk: Uint8Array) => [chunk];
  const listeners = new Set<(fragment: FedFragment) => void>();
  const startedAt = performance.now();
  let head: Head | undefined;
  return {
    listeners,
    take: (chunk: Uint8Array) => {
      for (const bytes of split(chunk)) {
        if (!head) {
          head = { init: bytes, startedAt };
          continue;
        }
        const beginsAt = startedAt + (isMp4 ? fragmentSeconds(head.init, bytes) * 1000 : 0);
        for (const listener of listeners) listener({ head, bytes, beginsAt, at: performance.now() });
      }
    },
  };
};
export type Feed = ReturnType<typeof createFeed>;

/** Lends the recording's encoder to the replay buffer. An error in the buffer cannot harm the recording. */
export const createLending = (addLog: (line: string) => void) => {
  const lent = createStore<{ format: string; feed: Feed } | undefined>(undefined);
  const lend = (mimeType: string, format: string) => {
    let feed: Feed | undefined = createFeed(mimeType);
    const loan = { format, feed };
    const withdraw = () => lent.update(() => undefined);
    lent.update(() => loan);
    return {
      take: (chunk: Uint8Array) => {
        try {
          feed?.take(chunk);
        } catch {
          addLog('[clip] the recording cannot serve the replay buffer.');
          feed = undefined;
          withdraw();
        }
      },
      /** Resolves when the recorder may stop. */
      recall: async () => {
        withdraw();
        if (feed?.listeners.size) await new Promise((goOn) => setTimeout(goOn, RECALL_MS));
      },
    };
  };
  return { lent, lend };
};
export type Lending = ReturnType<typeof createLending>;
