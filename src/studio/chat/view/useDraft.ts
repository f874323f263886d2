import { useState } from 'react';
import type { Sent } from '../sending';

/** A message that is being written. If it cannot be sent, it stays in the field, with the reason. */
export const useDraft = (send: (text: string) => Promise<Sent>) => {
  const [draft, setDraft] = useState({ text: '', reason: '', isSending: false });
  return {
    ...draft,
    setText: (text: string) => setDraft((before) => (before.isSending ? before : { ...before, text, reason: '' })),
    submit: async () => {
      const { text, isSending } = draft;
      if (!text.trim() || isSending) return;
      setDraft({ text, reason: '', isSending: true });
      const sent = await send(text);
      setDraft(sent.ok ? { text: '', reason: '', isSending: false } : { text, reason: sent.message, isSending: false });
    },
  };
};
export type Draft = ReturnType<typeof useDraft>;
