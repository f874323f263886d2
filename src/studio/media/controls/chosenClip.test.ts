import { expect, test } from 'vitest';
import type { MediaSource } from '../../composition';
import { chosenClip } from './chosenClip';

const clip = (id: string, name = id): MediaSource => ({ id, name, kind: 'video', x: 0, y: 0, w: 1, h: 1 });
const jingle = clip('jingle');
const goal = clip('goal', 'Replay');

test.each([
  ['the selected clip', [jingle, goal], 'media:jingle', goal, 'jingle'],
  ['the last one while something else is selected', [jingle, goal], 'text:title', goal, 'goal'],
  ['the last one after "Replace media file"', [jingle, clip('second', 'Replay')], 'media:goal', goal, 'second'],
  ['none, once the last one was deleted', [jingle], null, goal, undefined],
])('the keys belong to %s', (_case, clips, selected, last, expected) => {
  expect(chosenClip(clips, selected, last)?.id).toBe(expected);
});
