import { Button } from '../../../ui';
import { useThisWindow } from './windowContext';

/** For what is shown to others: the window in its usual size, or over the whole display. */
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
