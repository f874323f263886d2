import { renderToStaticMarkup } from 'react-dom/server';
import { expect, test, vi } from 'vitest';
import { createStore } from '../../../store';
import { type Capture, useCapture } from '../../capture';
import type { ScreenSource } from '../../composition';
import { createRuntime, StudioRuntimeProvider, type StudioState } from '../../runtime';
import { createDefaultStudioState } from '../../studioState';
import { useSourceDialogs } from '../createSourceDialogs';
import { ShareSoundHint } from './ShareSoundHint';

// Without a browser, React reads no store.
vi.mock('react', async (load) => ({
  ...(await load<typeof import('react')>()),
  useSyncExternalStore: (_subscribe: unknown, read: () => unknown) => read(),
}));

test.each([
  ['a tab or window, which brings only its own sound', true, 'brings only its own sound'],
  ['a whole display', false, 'Viewers hear what this computer plays'],
])('the hint about a silent share says what viewers hear of %s', (_what, hasAudio, words) => {
  const screenShares = [{ id: 'slides', hasAudio } as ScreenSource];
  const runtime = createRuntime(createStore<StudioState>({ ...createDefaultStudioState(null), screenShares }));
  const shareSound = { shown: createStore('silence'), close: () => {} };
  runtime.open(useSourceDialogs, { shareSound, actions: {} } as unknown as ReturnType<typeof useSourceDialogs>);
  runtime.open(useCapture, { actions: {} } as Capture);
  const page = renderToStaticMarkup(
    <StudioRuntimeProvider runtime={runtime}>
      <ShareSoundHint />
    </StudioRuntimeProvider>,
  );
  expect(page).toContain(words);
});
