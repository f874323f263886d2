/*
 * Checks which messages become lines of the chat box, how they are shortened, and when the list
 * keeps its identity.
 */
import { expect, test } from 'vitest';
import { chatLines } from './chatLines';

test('the chat box shows four readable messages', () => {
  const emote = '[emote:https://emotes.example/a.png]';
  const lines = chatLines([
    { type: 'reaction', value: '❤️' },
    { profileDisplayName: 'Ann', value: emote },
    { profileDisplayName: '\u202eAnn\u202c', value: `so ${emote}\n good` },
    { platformName: 'kick', value: `${'a'.repeat(38)}👨‍👩‍👧‍👦 and more` },
    { profileDisplayName: 'Bo', value: '', paidStars: 5 },
    { profileDisplayName: 'A name that is very long', value: 'thanks', paidStars: 50 },
    { value: 'the fifth' },
  ]);
  // The reaction and the message that is only an emote take up no line. The family emoji has 11
  // code units: 38 + 11 exceeds 42, so it is dropped whole.
  expect(lines).toEqual([
    { author: 'Ann', text: 'so good' },
    { author: 'kick', text: 'a'.repeat(38) },
    { author: 'Bo', text: '⭐ 5 Stars' },
    { author: 'A name that is v ⭐ 50', text: 'thanks' },
  ]);
});

test('the list stays the same object until a line changes', () => {
  const ann = { value: 'hi', profileDisplayName: 'Ann' };
  const bo = { value: '❤️', type: 'reaction' };
  const lines = chatLines([ann]);
  // The reaction adds no line and the copied message reads the same.
  expect(chatLines([bo, { ...ann }])).toBe(lines);
  expect(chatLines([{ value: 'hello' }, ann])).not.toBe(lines);
});
