/** Technical terms that mean nothing to an operator. */
const TECHNICAL = new RegExp(
  `\\b(?:${[
    'web ?rtc',
    'whip',
    'whep',
    'sdp',
    'ice\\s+(?:candidate|server|connection|gathering)',
    'stun',
    'turn\\s+server',
    'peer ?connection',
    'transceiver',
    'ingest',
    'media\\s+server',
    'ffmpeg',
    'libx264',
    'anullsrc',
    'web ?codecs',
    'audio ?worklet',
    'getusermedia',
    'mediastream\\w*',
    'offscreencanvas',
    'fmp4',
  ].join('|')})\\b`,
  'i',
);

/** Replaces the paragraphs that contain technical terms with one plain sentence. */
export const friendlyConnectionError = <Message extends string | null | undefined>(
  message: Message,
  replacement = 'Something went wrong with the connection. Please try again.',
): Message | string => {
  if (!message || !TECHNICAL.test(message)) return message;
  const paragraphs = message.split(/\n{2,}/).map((paragraph) => (TECHNICAL.test(paragraph) ? replacement : paragraph));
  return [...new Set(paragraphs)].join('\n\n');
};
