/** The product's service takes up to two seconds for an answer. */
const ASKS_AGAIN_AFTER_MS = 1500;
/** The page asks every five seconds, and takes only the answer to its last question. */
const ANSWERS_WITHIN_MS = 4000;

/**
 * Finds out whether a server can be reached. One late answer says nothing about the network, so the question is sent a
 * second time meanwhile. The first answer or failure counts.
 */
export const askTwice = async (ask: (withinMs: number) => Promise<unknown>): Promise<void> => {
  let timer: ReturnType<typeof setTimeout> | undefined;
  const askedAgain = new Promise((resolve) => {
    timer = setTimeout(() => resolve(ask(ANSWERS_WITHIN_MS - ASKS_AGAIN_AFTER_MS)), ASKS_AGAIN_AFTER_MS);
  });
  try {
    await Promise.race([ask(ANSWERS_WITHIN_MS), askedAgain]);
  } finally {
    clearTimeout(timer);
  }
};
