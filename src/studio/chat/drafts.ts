import { createStore, patch } from '../../store';
import type { Sent } from './sending';

/** A message that is being written. If it cannot be sent, it stays, with the reason. */
const createDraft = () => {
  const draft = createStore({ text: '', reason: '', isSending: false });
  const setText = (text: string): void => {
    if (!draft.getState().isSending) patch(draft, { text, reason: '' });
  };
  return {
    draft,
    setText,
    /** Begins an answer, or addresses what is already written. */
    address: (name: string) => {
      const { text } = draft.getState();
      const greeting = `@${name} `;
      if (!text.startsWith(greeting)) setText(greeting + text);
    },
    submit: async (send: (text: string) => Promise<Sent>) => {
      const { text, isSending } = draft.getState();
      if (!text.trim() || isSending) return;
      patch(draft, { reason: '', isSending: true });
      const sent = await send(text);
      patch(draft, { isSending: false, ...(sent.ok ? { text: '' } : { reason: sent.message }) });
    },
  };
};

/** Each production has a guest room of its own. */
export type Room = 'viewers' | 'webinar' | `backstage ${string}`;

/** What is being written to each room. It outlives the panels that show it. */
export const createDrafts = () => {
  const drafts = new Map<Room, ReturnType<typeof createDraft>>();
  return (room: Room) => {
    const draft = drafts.get(room) ?? createDraft();
    drafts.set(room, draft);
    return draft;
  };
};
