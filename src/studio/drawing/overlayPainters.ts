/*
 * Paints the alert box, the chat box and the logo panel from the context's origin, at the width
 * and height passed in. The table at the end gives them one signature, through which the chat
 * lines reach the chat box. The painters change the context's font, colours and alignment and do
 * not restore them.
 */
import { withEmoji } from '../../emojiFont';
import type { DrawnOverlayKey } from '../composition';
import type { ChatLine } from './chatLines';
import type { DrawingContext } from './context';
import { ellipsizeText } from './guestTile';
import { detectTextDirection } from './textDirection';

export type AlertRow = { label: string; value: string };

const writeText = (context: DrawingContext, font: string, color: string, text: string, x: number, y: number): void => {
  context.font = font;
  context.fillStyle = color;
  context.textAlign = 'left';
  context.textBaseline = 'alphabetic';
  context.fillText(text, x, y);
};

const drawPanel = (context: DrawingContext, width: number, height: number, fill: string, outline: string): void => {
  context.beginPath();
  // The outline is 2 wide and centred on this path, so with an inset of 1 it reaches the edge
  // without being cut off.
  context.roundRect(1, 1, width - 2, height - 2, 12);
  context.fillStyle = fill;
  context.fill();
  context.lineWidth = 2;
  context.strokeStyle = outline;
  context.stroke();
};

export const drawAlertBox = (
  context: DrawingContext,
  width: number,
  height: number,
  rows: readonly AlertRow[] = [],
): void => {
  // Without rows, not even the panel is drawn.
  if (rows.length === 0) return;
  drawPanel(context, width, height, 'rgba(15, 10, 28, 0.82)', 'rgba(185, 128, 255, 0.55)');
  for (const [index, { label, value }] of rows.entries()) {
    writeText(context, 'bold 14px Arial', '#ffffff', label, 16, 34 + 30 * index);
    writeText(context, '14px Arial', '#b980ff', value, 176, 34 + 30 * index);
  }
};

/** Shortens the text if it is wider than its place. */
const writeSaid = (context: DrawingContext, color: string, text: string, x: number, y: number, width: number): void => {
  // Comes first because `ellipsizeText` measures with the context's current font.
  context.font = withEmoji('13px Arial');
  writeText(context, context.font, color, ellipsizeText(context, text, width), x, y);
};

const WIDEST_NAME = 142;

export const drawChatBox = (
  context: DrawingContext,
  width: number,
  height: number,
  lines: readonly ChatLine[],
): void => {
  drawPanel(context, width, height, 'rgba(10, 6, 22, 0.92)', 'rgba(185,128,255,0.52)');
  writeText(context, 'bold 20px Arial', '#ffffff', 'Vero Chat', 20, 32);
  for (const [index, { author, text }] of lines.entries()) {
    // The baselines are 24 apart, so a fourth line stands at 60 + 72 = 132.
    const baseline = 60 + 24 * index;
    // Keeps the colon between name and text, even if the name is written from right to left.
    context.direction = 'ltr';
    context.font = withEmoji('13px Arial');
    // Rounded up, so that a name that fits is not shortened for a fraction of a pixel. A name 60
    // wide puts the text at 20 + 60 + 8 = 88; the widest puts it at 170.
    const nameWidth = Math.min(WIDEST_NAME, Math.ceil(context.measureText(`${author}:`).width));
    const x = 20 + nameWidth + 8;
    writeSaid(context, '#ffffff', `${author}:`, 20, baseline, nameWidth);
    // This sets only the order of the words: the text is aligned left, so it starts at `x` either
    // way.
    context.direction = detectTextDirection(text);
    writeSaid(context, '#cfd8ff', text, x, baseline, width - x - 12);
  }
};

export const drawLogoOverlay = (context: DrawingContext, width: number, height: number): void => {
  context.fillStyle = 'rgba(5, 3, 10, 0.68)';
  context.fillRect(0, 0, width, height);
  writeText(context, 'bold 28px Arial', '#ffffff', 'VarNelo', 22, 40);
  writeText(context, '14px Arial', '#b980ff', 'Vero from desktop', 22, 60);
};

type Painter = (context: DrawingContext, width: number, height: number, chat: readonly ChatLine[]) => void;

/** Each draws in its design size; the caller scales that to the overlay's box. */
export const OVERLAY_PAINTERS: Readonly<Record<DrawnOverlayKey, Painter>> = {
  alertBox: (context, width, height) => drawAlertBox(context, width, height),
  logoOverlay: drawLogoOverlay,
  chatBox: drawChatBox,
};
