/*
 * Runs chosenClip through a table of cases, from its first choice down to its last, and compares
 * the id of the clip that it picks.
 */
import { expect, test } from 'vitest';
import type { MediaSource } from '../../composition';
import { chosenClip } from './chosenClip';

const clip = (id: string, name = id): MediaSource => ({ id, name, kind: 'video', x: 0, y: 0, w: 1, h: 1 });
const jingle = clip('jingle');
const goal = clip('goal', 'Replay');
const next = clip('next goal');

// The last column defaults to the present clips, so nothing counts as added there. In the "Replace
// media file" row no clip has the id "goal" any more, and "second" is found by the name "Replay".
test.each<[string, MediaSource[], string | null, MediaSource | undefined, string | undefined, MediaSource[]?]>([
  ['the selected clip', [jingle, goal], 'media:jingle', goal, 'jingle'],
  ['the last one while something else is selected', [jingle, goal], 'text:title', goal, 'goal'],
  ['the last one after "Replace media file"', [jingle, clip('second', 'Replay')], 'media:goal', goal, 'second'],
  ['the one that was just added', [jingle, goal, next], null, goal, 'next goal', [jingle, goal]],
  ['the last one when a scene with others is opened', [goal, next], null, goal, 'goal', [jingle, goal]],
  ['none, once the last one was deleted', [jingle], null, goal, undefined],
])('the keys belong to %s', (_case, clips, selected, last, expected, before = clips) => {
  expect(chosenClip(clips, selected, last, before)?.id).toBe(expected);
});
