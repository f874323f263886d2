/*
 * Toggles the separate Vero monitor window, taking its open state from the window registry so that
 * the button keeps no copy of its own.
 */
import { SquareArrowOutUpRight } from 'lucide-react';
import { readStudioCapabilities } from '../../../config/studioCapabilities';
import { IconButton } from '../../../ui';
import { isInAnothersShow, useStore, useStudio } from '../../runtime';
import { isVeroMonitor, useStudioWindows } from '../windows/studioWindows';

export const MonitorButton = () => {
  const isOpen = useStore(useStudioWindows().registry, ({ windows }) => windows.some(isVeroMonitor));
  const isHidden = useStudio(isInAnothersShow);
  const { setProgramMonitorOpen } = useStudioWindows().actions;
  // Stands after the hooks, which have to run in the same order on each render even when nothing
  // is shown.
  if (isHidden || !readStudioCapabilities().programMonitorWindow) return null;
  return (
    <IconButton
      icon={SquareArrowOutUpRight}
      label="Vero Monitor"
      data-tip={isOpen ? 'Close the Vero monitor window' : 'Open Vero in a separate monitor window'}
      isOn={isOpen}
      onClick={() => setProgramMonitorOpen(!isOpen)}
    />
  );
};
