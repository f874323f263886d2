import { Button } from '../../../ui';
import { useThisWindow } from './windowContext';

/** Buttons for windows that others look at: the usual size, or full screen. */
export const WindowKeys = () => {
  const { isFullScreen, fit, toggleFullScreen } = useThisWindow();
  return (
    <>
      <Button kind="quiet" onClick={fit}>
        Fit
      </Button>
      <Button kind="quiet" aria-pressed={isFullScreen} onClick={toggleFullScreen}>
        Full
      </Button>
    </>
  );
};
