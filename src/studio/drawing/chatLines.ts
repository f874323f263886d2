import { cutText } from '../../cutText';
import { splitEmotes } from '../../emotes';

/** The fields of a message that the chat box reads. */
type Message = {
  type?: string;
  value?: string;
  profileDisplayName?: string;
  platformName?: string;
  paidStars?: number;
};
export type ChatLine = { author: string; text: string };

const LINES = 4;
const LONGEST_AUTHOR = 16;
const LONGEST_TEXT = 42;
/** With these, strangers could reverse the text of a line on air. */
const DIRECTION_MARKS = /[\u061c\u200e\u200f\u202a-\u202e\u2066-\u2069]/g;

const readable = (text: string, longest: number): string =>
  cutText(text.replace(DIRECTION_MARKS, '').replace(/\s+/g, ' ').trim(), longest);

const lineOf = ({ value = '', profileDisplayName, platformName, paidStars = 0 }: Message): ChatLine => {
  const words = splitEmotes(value).flatMap((part) => ('text' in part ? part.text : []));
  const author = readable(profileDisplayName || platformName || '', LONGEST_AUTHOR) || 'Viewer';
  const text = readable(words.join(' '), LONGEST_TEXT);
  if (paidStars <= 0) return { author, text };
  return text ? { author: `${author} ⭐ ${paidStars}`, text } : { author, text: `⭐ ${paidStars} Stars` };
};

const linesOf = (messages: readonly Message[]): ChatLine[] => {
  const lines: ChatLine[] = [];
  for (const message of messages) {
    const line = message.type === 'reaction' ? undefined : lineOf(message);
    // A message that is only an emote has no text.
    if (line?.text) lines.push(line);
    if (lines.length === LINES) break;
  }
  return lines;
};

let last = { messages: [] as readonly Message[], lines: [] as readonly ChatLine[] };

/** The newest messages as the chat box shows them. Returns the same list until a line changes. */
export const chatLines = (messages: readonly Message[]): readonly ChatLine[] => {
  if (messages === last.messages) return last.lines;
  const lines = linesOf(messages);
  const isSame = JSON.stringify(lines) === JSON.stringify(last.lines);
  last = { messages, lines: isSame ? last.lines : lines };
  return last.lines;
};
