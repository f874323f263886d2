import { expect, test } from 'vitest';
import { isHeadphones, parseServed } from './served';

/** A laptop always has both sockets. Which one is in use decides. */
const laptop = (port: string) => `Sink #1
\tProperties:
\t\tdevice.form_factor = "internal"
\tPorts:
\t\tanalog-output-speaker: Speakers (type: Speaker, priority: 10000, availability unknown)
\t\tanalog-output-headphones: Headphones (type: Headphones, priority: 9900, available)
\tActive Port: ${port}
`;

test.each([
  ['the loudspeakers of a laptop', laptop('analog-output-speaker'), false],
  ['headphones in its socket', laptop('analog-output-headphones'), true],
  ['a headset that only tells its form', 'Sink #2\n\tProperties:\n\t\tdevice.form_factor = "headset"\n', true],
  ['the microphone of that headset', 'Source #3\n\tProperties:\n\t\tdevice.form_factor = "headset"\n', false],
])('whether an output is worn on the head: %s', (_what, listed, expected) => {
  expect(parseServed(listed).map(isHeadphones)).toEqual([expected]);
});
