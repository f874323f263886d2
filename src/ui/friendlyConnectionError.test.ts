/*
 * Checks that only paragraphs with technical terms are replaced, and that ordinary words
 * resembling them pass: "Ingestion" is not the whole word "ingest", and "turn" counts only before
 * "server".
 */
import { expect, test } from 'vitest';
import { friendlyConnectionError } from './friendlyConnectionError';

const PLAIN = 'Something went wrong with the connection. Please try again.';

// In the FFmpeg row both technical paragraphs become the same sentence, so four paragraphs shrink
// to two once repeats are dropped.
test.each([
  { text: 'ICE  connection failed', shown: PLAIN },
  { text: 'MediaStreamTrack ended', shown: PLAIN },
  { text: 'Web RTC is not available', shown: PLAIN },
  { text: 'Camera permission denied', shown: 'Camera permission denied' },
  { text: 'Ingestion stalled', shown: 'Ingestion stalled' },
  { text: 'Take your turn.', shown: 'Take your turn.' },
  { text: 'Could not start.\n\nWHIP offer rejected (409).', shown: `Could not start.\n\n${PLAIN}` },
  { text: 'FFmpeg exited.\n\n\nffmpeg said no.\n\nTry later.\n\nTry later.', shown: `${PLAIN}\n\nTry later.` },
  { text: '', shown: '' },
  { text: undefined, shown: undefined },
])('an operator reads "$shown" for "$text"', ({ text, shown }) => {
  expect(friendlyConnectionError(text)).toBe(shown);
});
