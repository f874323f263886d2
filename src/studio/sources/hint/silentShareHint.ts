import { createStore, type Store, watch } from '../../../store';
import type { StudioState } from '../../runtime';

const HIDDEN_KEY = 'varnelo.silentShareAudioNotice.hidden';
const SAMPLE_EVERY_MS = 500;
const SILENT_AFTER_MS = 8000;
const HEARD_ABOVE = 0.002;

type Given = {
  store: Store<StudioState>;
  levelOf: (channel: string) => number;
  storage: Pick<Storage, 'getItem' | 'setItem'>;
};

/** Listens for a while to the sound that a share has brought, once, and tells the operator when there is none. */
export const createSilentShareHint = ({ store, levelOf, storage }: Given) => {
  const isShown = createStore(false);
  const handled = new Set<string>();
  let sampling: ReturnType<typeof setInterval> | undefined;

  const candidatesOf = ({ channels }: StudioState): string[] =>
    Object.entries(channels)
      .filter(
        ([name, { type, connected, muted }]) =>
          type === 'screen-audio' && connected !== false && !muted && !handled.has(name),
      )
      .map(([name]) => name);

  const listen = () => {
    clearInterval(sampling);
    const candidates = candidatesOf(store.getState());
    if (candidates.length === 0) return;
    let silent = candidates;
    let waitedMs = 0;
    sampling = setInterval(() => {
      silent = silent.filter((name) => levelOf(name) <= HEARD_ABOVE);
      waitedMs += SAMPLE_EVERY_MS;
      if (waitedMs < SILENT_AFTER_MS) return;
      clearInterval(sampling);
      for (const name of candidates) handled.add(name);
      if (silent.length > 0 && storage.getItem(HIDDEN_KEY) !== '1') isShown.update(() => true);
    }, SAMPLE_EVERY_MS);
  };
  // A fader that moves is no reason to begin again.
  const stopWatching = watch(store, (state) => candidatesOf(state).join('\n'), listen);

  return {
    isShown,
    close: ({ forGood }: { forGood: boolean }) => {
      isShown.update(() => false);
      try {
        if (forGood) storage.setItem(HIDDEN_KEY, '1');
      } catch {
        // A full storage costs one more hint.
      }
    },
    dispose: () => {
      stopWatching();
      clearInterval(sampling);
    },
  };
};
