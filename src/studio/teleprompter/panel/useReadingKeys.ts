import { type RefObject, useEffect, useEffectEvent } from 'react';
import { activeScriptOf, type Teleprompter, useTeleprompter } from '../createTeleprompter';

const changeSpeed = ({ state, setSettings }: Teleprompter, by: number) =>
  setSettings({ speed: state.getState().settings.speed + by });
const turnPage = ({ glide, pagesFrom }: Teleprompter, pages: number) => glide((from) => pagesFrom(from, pages));

const KEYS: Record<string, (teleprompter: Teleprompter) => void> = {
  ' ': ({ state, setPlaying }) => setPlaying(!state.getState().isPlaying),
  ArrowUp: (teleprompter) => changeSpeed(teleprompter, 1),
  ArrowDown: (teleprompter) => changeSpeed(teleprompter, -1),
  PageDown: (teleprompter) => turnPage(teleprompter, 0.8),
  PageUp: (teleprompter) => turnPage(teleprompter, -0.8),
  Home: ({ restart }) => restart(),
};

/** While the focus is in the panel, these keys control the script instead of Studio. */
export const useReadingKeys = (panel: RefObject<HTMLElement | null>, isReading: boolean) => {
  const teleprompter = useTeleprompter();
  const press = useEffectEvent((event: KeyboardEvent) => {
    const { target, key } = event;
    const run = KEYS[key];
    if (!run || !isReading || !activeScriptOf(teleprompter.state.getState())) return;
    if (event.ctrlKey || event.metaKey || event.altKey) return;
    if (!(target instanceof Element) || !panel.current?.contains(target)) return;
    if (target.closest('input, textarea, select')) return;
    event.preventDefault();
    event.stopPropagation();
    // Holding the key down must not start and stop the text again and again.
    if (key !== ' ' || !event.repeat) run(teleprompter);
  });
  useEffect(() => {
    // Listens before Studio's shortcuts, which listen at the document.
    const listen = (event: KeyboardEvent) => press(event);
    window.addEventListener('keydown', listen, { capture: true });
    return () => window.removeEventListener('keydown', listen, { capture: true });
  }, []);
};
