/*
 * Shows the picture of one bus with its size and window keys, and fills the screen on a double
 * click. The picture lies in a frame that follows the orientation set in the Studio. In full
 * screen, Escape leaves that mode and a resting pointer disappears; outside it, neither applies.
 */
import { useEffect, useRef } from 'react';
import { classes, EmptyState, SurfaceControls, useEscapeToClose } from '../../../ui';
import { MonitorPane } from '../../program';
import { useStudio } from '../../runtime';
import { pictureSizeText } from '../pictureSize';
import { WindowKeys } from './WindowKeys';
import { useThisWindow } from './windowContext';

const POINTER_RESTS_MS = 2000;

/** In full screen the pointer is only visible while it moves. */
const useRestingPointer = (isHidden: boolean) => {
  const element = useRef<HTMLDivElement>(null);
  useEffect(() => {
    const { current } = element;
    // Outside full screen no listener or timer is set, so the pointer stays as it is.
    if (!isHidden || !current) return;
    let timer = 0;
    const show = () => {
      current.style.cursor = '';
      clearTimeout(timer);
      timer = window.setTimeout(() => {
        current.style.cursor = 'none';
      }, POINTER_RESTS_MS);
    };
    // Starts the countdown at once, so that the pointer also disappears if it never moves after
    // full screen begins.
    show();
    current.addEventListener('pointermove', show);
    // Runs on leaving full screen and on unmount. Without it, a pending timer could hide the
    // pointer in the normal window, or a hidden one would stay hidden.
    return () => {
      clearTimeout(timer);
      current.style.cursor = '';
      current.removeEventListener('pointermove', show);
    };
  }, [isHidden]);
  return element;
};

const NAMES = { preview: 'Preview', program: 'Vero' };

/** Only the picture of a bus, for another display. */
const MonitorSurface = ({ bus }: { bus: 'preview' | 'program' }) => {
  const { isFullScreen, toggleFullScreen } = useThisWindow();
  const isPortrait = useStudio(({ quality }) => quality.orientation === 'portrait');
  const size = useStudio(({ quality }) => pictureSizeText(quality));
  const element = useRestingPointer(isFullScreen);
  useEscapeToClose(isFullScreen, toggleFullScreen);
  return (
    <div ref={element} className="monitor">
      <SurfaceControls>
        <span className="legend">{size}</span>
        <WindowKeys />
      </SurfaceControls>
      {/* biome-ignore lint/a11y/noStaticElementInteractions: the bar has a button that does the same. */}
      <div className="stage__place" onDoubleClick={toggleFullScreen}>
        <div className={classes('stage__frame', isPortrait && 'stage__frame--portrait')}>
          <EmptyState title={`${NAMES[bus]} monitor is ready`} text="Waiting for the first video frame from Studio." />
          <MonitorPane bus={bus} />
        </div>
      </div>
    </div>
  );
};

export const PreviewMonitor = () => <MonitorSurface bus="preview" />;
export const VeroMonitor = () => <MonitorSurface bus="program" />;
