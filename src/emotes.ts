/** Platforms write their own pictures into a text as "[emote:https://…]". */
const EMOTE = /\[emote:(https:[^\]]*)\]/;

type TextPart = { text: string } | { emote: string };

export const splitEmotes = (value: string): TextPart[] =>
  value.split(EMOTE).flatMap((part, index) => {
    if (index % 2 === 1) return { emote: part };
    return part ? { text: part } : [];
  });
