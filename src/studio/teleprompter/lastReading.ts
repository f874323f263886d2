import { watchFields } from '../../store';
import { activeScriptOf, createTeleprompter, type Teleprompter } from './createTeleprompter';
import { type ScriptStorage, storeScripts } from './storedScripts';

const PLACE_KEY = 'varnelo-teleprompter-place';

/**
 * Keeps what the speaker reads in the storage of the speaker's own window, until the returned function is called. So the
 * window still has the text if the Studio's page dies.
 */
export const keepReading = ({ state, motion, place }: Teleprompter, storage: ScriptStorage): (() => void) => {
  const keepScript = () => {
    const now = state.getState();
    const script = activeScriptOf(now);
    storeScripts(storage, { ...now, scripts: script ? [script] : [], draft: undefined });
  };
  const keepPlace = () => {
    // After a turned page, the text is still on its way.
    const target = state.getState().isPlaying ? place() : motion.getState().path.at(-1)?.place;
    try {
      storage.setItem(PLACE_KEY, String(target ?? 0));
    } catch {
      // Without it, the text is shown from its top.
    }
  };
  keepScript();
  keepPlace();
  const stopWatching = watchFields(state, ['scripts', 'activeScriptId', 'settings'], keepScript);
  const stopFollowing = motion.subscribe(keepPlace);
  return () => {
    stopWatching();
    stopFollowing();
  };
};

/** Shows what was kept. The text stands still, because the next page of the Studio resumes at its place. */
export const createLastReading = (storage: ScriptStorage): Teleprompter => {
  const teleprompter = createTeleprompter({
    storage,
    host: undefined,
    page: new EventTarget(),
    notices: { showNoticeModal: () => {} },
    runAfter: () => () => {},
  });
  const from = Number(storage.getItem(PLACE_KEY));
  teleprompter.goOn({ place: from, isPlaying: false, isOpen: true, isPresented: true });
  return teleprompter;
};
