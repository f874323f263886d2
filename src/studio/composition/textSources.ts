import { cutText } from '../../cutText';
import { rotateCropAroundBox } from './cropDrag';
import { type Box, boxOf, type Size } from './frame';
import type { TextSource } from './sources';
import { defaultTextStyle, sameTextStyle } from './textStyle';

export const TEXT_CONTENT_MAX_CHARS = 4000;
export const TEXT_NAME_MAX_CHARS = 80;

export const normalizeTextContent = (content: unknown): string =>
  (content === undefined || content === null ? '' : String(content))
    .replace(/\r\n?/g, '\n')
    .replace(/\t/g, '    ')
    .slice(0, TEXT_CONTENT_MAX_CHARS);

export const nextTextSourceName = (names: readonly string[]): string => {
  const used = new Set(names.map((name) => name.trim()));
  let number = 1;
  while (used.has(`Text ${number}`)) number += 1;
  return `Text ${number}`;
};

export const defaultTextBox = (frameWidth: number, frameHeight: number): Box => {
  const w = Math.round(frameWidth * 0.62);
  const h = Math.round(frameHeight * 0.18);
  return { x: Math.round((frameWidth - w) / 2), y: Math.round(frameHeight * 0.66), w, h };
};

type TextPlace = Pick<TextSource, keyof Box | 'rotation' | 'raisedFrom'>;

/**
 * The place of a text whose words need another height. Its first line stays where the operator put it, unless the last
 * one would leave the frame: then the text moves up, for as long as it is so high.
 */
export const textBoxOfHeight = (text: TextPlace, h: number, frame: Size): Box & Pick<TextSource, 'raisedFrom'> => {
  const { raisedFrom } = text;
  const { box } = rotateCropAroundBox(text, { box: { ...boxOf(text), h } }, text.rotation);
  const wasInFrame = raisedFrom !== undefined || text.y + text.h <= frame.height;
  if (text.rotation || !wasInFrame) return { ...box, raisedFrom: undefined };
  const first = raisedFrom ?? text.y;
  const y = Math.min(first, Math.max(0, frame.height - h));
  return { ...box, y, raisedFrom: y < first ? first : undefined };
};

type TextLook = Pick<TextSource, 'content' | 'style'>;
type NamedText = TextLook & Pick<TextSource, 'name'>;

/** False for an untouched new text, which can be discarded without asking. */
export const textSourceIsMeaningful = ({ content, style }: TextLook): boolean =>
  normalizeTextContent(content).trim() !== '' || !sameTextStyle(defaultTextStyle(), style);

export const textSourceChanged = (snapshot: NamedText, current: NamedText): boolean =>
  snapshot.name !== current.name ||
  normalizeTextContent(snapshot.content) !== normalizeTextContent(current.content) ||
  !sameTextStyle(snapshot.style, current.style);

/** The text is isolated, so that the full stop of an Arabic one stands at its left. */
export const textSourceLabel = (content: unknown): string => {
  const lines = normalizeTextContent(content).trim().split('\n');
  const [first = ''] = lines;
  if (!first) return 'Text · empty';
  const shortened = first.length > 42 ? `${cutText(first, 41)}…` : first;
  return `Text · \u2068${shortened}\u2069${lines.length > 1 ? ` (+${lines.length - 1})` : ''}`;
};
