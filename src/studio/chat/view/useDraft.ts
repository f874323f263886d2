/*
 * Joins a room's stored draft with the function that sends it, in the form that `ComposeLine`
 * takes.
 */
import { useStore } from '../../../store';
import { useChat } from '../createChat';
import type { Room } from '../drafts';
import type { Sent } from '../sending';

/** The message that is being written to a room. */
export const useDraft = (room: Room, send: (text: string) => Promise<Sent>) => {
  const { draft, setText, address, submit } = useChat().draftFor(room);
  // Subscribes to the draft and spreads its fields, so the result is a new object on each render.
  return { ...useStore(draft, (now) => now), setText, address, submit: () => submit(send) };
};
export type Draft = ReturnType<typeof useDraft>;
