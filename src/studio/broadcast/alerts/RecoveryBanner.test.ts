/*
 * Checks where a message is cut into title and rest: at the first full stop before a space,
 * outside curly quotes.
 */
import { expect, test } from 'vitest';
import { splitHeadline } from './RecoveryBanner';

test.each([
  ['Broadcast restarted. Waiting for Hall. And Web.', 'Broadcast restarted.', 'Waiting for Hall. And Web.'],
  [
    'You are off air: VarNelo answers “Closed for repairs. Back at 8”. Studio keeps trying.',
    'You are off air: VarNelo answers “Closed for repairs. Back at 8”.',
    'Studio keeps trying.',
  ],
  [
    'Nobody receives your show. “Hall”: Not accepted. Check the key.\nCorrect it.',
    'Nobody receives your show.',
    '“Hall”: Not accepted. Check the key.\nCorrect it.',
  ],
  ['Broadcast back to realtime.', 'Broadcast back to realtime.', ''],
])('%j has a title of its own', (message, headline, more) => {
  // With no such stop, as in the last case, the whole message is the headline and the rest is
  // empty.
  expect(splitHeadline(message)).toEqual([headline, more]);
});
