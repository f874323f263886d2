import { type RefObject, useEffect, useEffectEvent } from 'react';
import { RECORDS_KEYS, TAKES_KEYS } from '../../../ui';
import { activeScriptOf, type Teleprompter, useTeleprompter } from '../createTeleprompter';

const changeSpeed = ({ state, setSettings }: Teleprompter, by: number) =>
  setSettings({ speed: state.getState().settings.speed + by });
const turnPage = ({ glide, pagesFrom }: Teleprompter, pages: number) => glide((from) => pagesFrom(from, pages));

const KEYS: Record<string, (teleprompter: Teleprompter) => void> = {
  ' ': ({ state, setPlaying }) => setPlaying(!state.getState().isPlaying),
  ArrowUp: (teleprompter) => changeSpeed(teleprompter, 1),
  ArrowDown: (teleprompter) => changeSpeed(teleprompter, -1),
  Home: ({ restart }) => restart(),
};
const PAGE_KEYS: Record<string, number> = { PageDown: 0.8, PageUp: -0.8 };

/** Listens before Studio's shortcuts, which listen at the document. */
const useKeysFirst = (press: (event: KeyboardEvent) => void) => {
  const hear = useEffectEvent(press);
  useEffect(() => {
    const listen = (event: KeyboardEvent) => hear(event);
    window.addEventListener('keydown', listen, { capture: true });
    return () => window.removeEventListener('keydown', listen, { capture: true });
  }, []);
};

const take = (event: KeyboardEvent) => {
  event.preventDefault();
  event.stopPropagation();
};

/**
 * A speaker's pedal presses these keys, and does not know where the operator is working. So they turn the pages of an
 * open script everywhere in the window, even while somebody types.
 */
export const usePageKeys = () => {
  const teleprompter = useTeleprompter();
  useKeysFirst((event) => {
    const pages = PAGE_KEYS[event.key];
    const state = teleprompter.state.getState();
    const isRead = state.isPresented || (state.isOpen && !state.draft);
    if (!pages || !isRead || !activeScriptOf(state) || event.ctrlKey || event.metaKey || event.altKey) return;
    if (event.target instanceof Element && event.target.closest(`${TAKES_KEYS}, ${RECORDS_KEYS}`)) return;
    take(event);
    turnPage(teleprompter, pages);
  });
};

/** While the focus is in the panel, these keys control the script instead of Studio. */
export const useReadingKeys = (panel: RefObject<HTMLElement | null>, isReading: boolean) => {
  const teleprompter = useTeleprompter();
  useKeysFirst((event) => {
    const { target, key } = event;
    const run = KEYS[key];
    if (!run || !isReading || !activeScriptOf(teleprompter.state.getState())) return;
    if (event.ctrlKey || event.metaKey || event.altKey) return;
    if (!(target instanceof Element) || !panel.current?.contains(target)) return;
    if (target.closest('input, textarea, select')) return;
    take(event);
    // Holding the key down must not start and stop the text again and again.
    if (key !== ' ' || !event.repeat) run(teleprompter);
  });
};
