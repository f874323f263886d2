/*
 * Checks when two button texts count as one answer: case and outer spaces do not matter, but a
 * link, or another text on either button, keeps both buttons.
 */
import { expect, test } from 'vitest';
import { isAcknowledgement } from './AppModal';

test.each([
  { accept: 'OK', decline: 'Got it', link: undefined, isOne: true },
  { accept: ' Close ', decline: 'GOT IT', link: undefined, isOne: true },
  { accept: 'OK', decline: 'Got it', link: 'https://varnelo.example', isOne: false },
  { accept: 'Delete', decline: 'Got it', link: undefined, isOne: false },
  { accept: 'OK', decline: 'Cancel', link: undefined, isOne: false },
])('"$decline" and "$accept" mean the same: $isOne', ({ accept, decline, link, isOne }) => {
  expect(isAcknowledgement(accept, decline, link)).toBe(isOne);
});
