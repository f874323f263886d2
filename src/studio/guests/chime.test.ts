/*
 * Checks which outputs the arrival sound tries after the chosen one fails, using a ring that notes
 * each id and rejects `desk`.
 */
import { expect, test } from 'vitest';
import { createStore } from '../../store';
import type { StudioState } from '../runtime';
import { createDefaultStudioState } from '../studioState';
import { createChime } from './chime';

test.each([
  { when: 'nobody listens', state: {}, rang: ['desk', 'default'] },
  { when: 'viewers would hear it through a microphone', state: { isVero: true }, rang: ['desk'] },
])('while the chosen output is away and $when, a guest rings on $rang', async ({ state, rang }) => {
  const tried: string[] = [];
  const store = createStore<StudioState>({ ...createDefaultStudioState(null), selectedSpeakerId: 'desk', ...state });
  createChime(store, async (outputId) => {
    tried.push(outputId);
    if (outputId === 'desk') throw new Error('Requested device not found');
  })();
  // The chime doesn't return its promise. The timer lets the pending rejection handlers run first,
  // so a second try is already noted.
  await new Promise((passed) => setTimeout(passed));
  expect(tried).toEqual(rang);
});
