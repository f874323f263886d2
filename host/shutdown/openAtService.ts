import { pause } from '../pause';

const SIGN_OUT_WITHIN_MS = 3000;

type Given<Kept> = {
  /** Ends one item at the service. It must never reject. */
  end: (id: string, kept: Kept, token: string) => Promise<unknown>;
};

/** Remembers what this host has opened at the service, and ends it there when no page is left to do so. */
export const createOpenAtService = <Kept extends object>({ end }: Given<Kept>) => {
  /** Resolve with the id when the service has answered, or with an empty text when nothing was opened. */
  const opening = new Set<Promise<string>>();
  const open = new Map<string, Kept>();

  const endOne = async (id: string, token: string) => {
    const kept = open.get(id);
    if (open.delete(id)) await end(id, kept as Kept, token);
  };
  const endAll = async (token: string) => {
    // Ending the known items must not wait for a start that the service may never answer.
    const known = [...open.keys()];
    const coming = [...opening];
    await Promise.all([
      ...known.map((id) => endOne(id, token)),
      ...coming.map(async (id) => endOne(await id.catch(() => ''), token)),
    ]);
  };

  return {
    /** Remembers the item that this request opens. `idOf` returns an empty text when nothing was opened. */
    keep: async <Answer>(
      request: Promise<Answer>,
      idOf: (answer: Answer) => string,
      keptOf: (answer: Answer) => Kept,
    ): Promise<Answer> => {
      const opened = request.then((answer) => {
        const id = idOf(answer);
        if (id) open.set(id, keptOf(answer));
        return id;
      });
      opening.add(opened);
      await opened.finally(() => opening.delete(opened));
      return request;
    },
    find: (id: string): Kept | undefined => open.get(id),
    change: (id: string, changes: Partial<Kept>) => {
      const known = open.get(id);
      if (known) open.set(id, { ...known, ...changes });
    },
    forget: (id: string) => open.delete(id),
    end: endOne,
    isEmpty: () => open.size === 0,
    endAll,
    /** Limited in time, so that a service that does not respond cannot keep anybody signed in. */
    endForSignOut: (token: string) => Promise.race([endAll(token), pause(SIGN_OUT_WITHIN_MS, 0)]),
  };
};
