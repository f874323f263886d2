/*
 * Toggles the teleprompter panel. The label, the pressed state and the click handler all follow
 * from the same `isOpen` in the teleprompter's shared state, so they cannot contradict each other.
 */
import { ScrollText } from 'lucide-react';
import { Button } from '../../ui';
import { useStore } from '../runtime';
import { useTeleprompter } from './createTeleprompter';

export const ScriptButton = () => {
  const { state, open, close } = useTeleprompter();
  const isOpen = useStore(state, (now) => now.isOpen);
  return (
    <Button
      kind="quiet"
      className="script-toggle"
      icon={ScrollText}
      aria-label={isOpen ? 'Close the teleprompter' : 'Open the teleprompter'}
      data-tip="Read a script while you present"
      aria-pressed={isOpen}
      onClick={isOpen ? close : open}
    >
      Script
    </Button>
  );
};
