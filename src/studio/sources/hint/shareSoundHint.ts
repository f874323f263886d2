import { createStore, type Store, watch } from '../../../store';
import type { StudioState } from '../../runtime';

const HIDDEN_KEYS = {
  question: 'varnelo.shareAudioQuestion.hidden',
  silence: 'varnelo.silentShareAudioNotice.hidden',
};
const SAMPLE_EVERY_MS = 500;
const SILENT_AFTER_MS = 8000;
const HEARD_ABOVE = 0.002;

type Hint = keyof typeof HIDDEN_KEYS;
type Given = {
  store: Store<StudioState>;
  levelOf: (channel: string) => number;
  storage: Pick<Storage, 'getItem' | 'setItem'>;
};

/**
 * Decides when to show a hint about the sound of a share, once for each channel. In a webinar the operator is asked at
 * once what viewers should hear. Otherwise the Studio listens for a while, and says if there is silence.
 */
export const createShareSoundHint = ({ store, levelOf, storage }: Given) => {
  const shown = createStore<Hint | null>(null);
  /** The channels that have had their hint. The Studio and the webinar each have their own. */
  const handled = { studio: new Set<string>(), varbinar: new Set<string>() };
  let sampling: ReturnType<typeof setInterval> | undefined;

  const candidatesOf = ({ system, channels }: StudioState): string[] =>
    Object.entries(channels)
      .filter(
        ([name, { type, connected, muted }]) =>
          type === 'screen-audio' && connected !== false && !muted && !handled[system].has(name),
      )
      .map(([name]) => name);

  const show = (hint: Hint) => {
    if (storage.getItem(HIDDEN_KEYS[hint]) !== '1') shown.update(() => hint);
  };
  const listen = () => {
    clearInterval(sampling);
    const { system } = store.getState();
    const candidates = candidatesOf(store.getState());
    if (candidates.length === 0) return;
    const handle = () => {
      for (const name of candidates) handled[system].add(name);
    };
    if (system === 'varbinar') {
      handle();
      return show('question');
    }
    let silent = candidates;
    let waitedMs = 0;
    sampling = setInterval(() => {
      silent = silent.filter((name) => levelOf(name) <= HEARD_ABOVE);
      waitedMs += SAMPLE_EVERY_MS;
      if (waitedMs < SILENT_AFTER_MS) return;
      clearInterval(sampling);
      handle();
      // The sound of a DAW that is a source is left out of the share, so silence is expected.
      const hasDaw = Object.values(store.getState().channels).some(
        ({ type, connected }) => type === 'daw-audio' && connected,
      );
      if (silent.length > 0 && !hasDaw) show('silence');
    }, SAMPLE_EVERY_MS);
  };
  // Starts again only when the channels change, not when a fader moves.
  const stopWatching = watch(store, (state) => [state.system, ...candidatesOf(state)].join('\n'), listen);

  return {
    shown,
    close: ({ forGood }: { forGood: boolean }) => {
      const hint = shown.getState();
      shown.update(() => null);
      try {
        if (forGood && hint) storage.setItem(HIDDEN_KEYS[hint], '1');
      } catch {
        // If the storage is full, the hint appears again.
      }
    },
    dispose: () => {
      stopWatching();
      clearInterval(sampling);
    },
  };
};
