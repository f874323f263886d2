/*
 * Wraps the route handlers so that, while `slow` is on, a list can lag behind a decision. A list
 * request leaves a reader for its path, kept by caller and production. A later PATCH by the same
 * caller runs these readers and keeps their answers for 1500 ms, and list requests get those until
 * they expire. Other routes pass through unchanged.
 */
import type { Call, Handler, Routes } from '../http/routes';
import type { Plain } from './differences';

const BEHIND_MS = 1500;
const LIST = /^GET productions\/:productionId\/(contributions|invites)$/;
const DECISION = /^PATCH productions\/:productionId\//;

type List = { read: () => unknown; old?: { answer: unknown; until: number } };

/** In a slow service, lists of guests and invites that are asked for just after a decision do not know of it yet. */
export const withOldLists = (routes: Routes, plain: Plain): Routes => {
  /** By caller and production, then by path. */
  const lists = new Map<string, Map<string, List>>();
  const listsOf = ({ params, bearer }: Call): Map<string, List> => {
    const key = `${bearer} ${params.productionId}`;
    const known = lists.get(key) ?? new Map<string, List>();
    lists.set(key, known);
    return known;
  };

  const answerList =
    (handler: Handler): Handler =>
    (call) => {
      if (!plain.has('slow')) return handler(call);
      const { old } = listsOf(call).get(call.path) ?? {};
      if (old && performance.now() < old.until) return old.answer;
      listsOf(call).set(call.path, { read: () => handler(call) });
      return handler(call);
    };
  const decide =
    (handler: Handler): Handler =>
    async (call) => {
      const now = performance.now();
      // The lists are read before the handler runs, or they would already show this decision. A
      // second decision 1000 ms after the first keeps the first snapshot, which still ends at 1500
      // ms, so both decisions appear together.
      for (const list of plain.has('slow') ? listsOf(call).values() : [])
        if (!list.old || list.old.until < now) list.old = { answer: await list.read(), until: now + BEHIND_MS };
      return handler(call);
    };

  const bent = (key: string, handler: Handler): Handler => {
    if (LIST.test(key)) return answerList(handler);
    return DECISION.test(key) ? decide(handler) : handler;
  };
  return Object.fromEntries(Object.entries(routes).map(([key, handler]) => [key, bent(key, handler)]));
};
