import type { mainWindowBridge } from '../../bridge/mainWindow';
import { type ForwardedFrame, type ProgramMonitorFrame, programMonitorBridge } from '../../bridge/programMonitor';
import type { Display, Rectangle, StudioWindow, StudioWindows } from '../../shell/index';
import type { MonitorConfiguration } from '../bridgeScripts/configuration';
import { type BridgeHandlers, createBridgeHandlers } from '../ipc/bridgeHandlers';

/** A host name of its own: none of the Studio's rights, none of its storage, and another process than its page. */
export const MONITOR_HOST = 'monitor.localhost';
const ORIGIN = `http://${MONITOR_HOST}`;

/** A title bar of 38 pixels over a stage of 960 by 540. */
const SIZE = { width: 960, height: 578 };
const MINIMUM_SIZE = { width: 420, height: 260 };

/** Nothing for a frame without bytes. */
export const forwardedFrame = (frame: ProgramMonitorFrame): ForwardedFrame | undefined => {
  const given = frame.bytes ?? frame.buffer ?? frame.base64;
  const text = typeof given === 'string' ? given : frame.base64;
  const buffer = given instanceof Uint8Array ? given : Buffer.from(typeof text === 'string' ? text : '', 'base64');
  if (buffer.length === 0) return undefined;
  return { buffer, raw: frame.raw === true, width: frame.width, height: frame.height, mimeType: frame.mimeType ?? '' };
};

/** In the middle of the display on which the window stands. */
export const fittedBounds = (now: Rectangle, displays: readonly Pick<Display, 'bounds' | 'workArea'>[]): Rectangle => {
  const middle = { x: now.x + now.width / 2, y: now.y + now.height / 2 };
  const holds = ({ x, y, width, height }: Rectangle) =>
    middle.x >= x && middle.x < x + width && middle.y >= y && middle.y < y + height;
  const area = (displays.find(({ bounds }) => holds(bounds)) ?? displays[0])?.workArea ?? now;
  return {
    x: area.x + Math.round((area.width - SIZE.width) / 2),
    y: area.y + Math.round((area.height - SIZE.height) / 2),
    ...SIZE,
  };
};

type Given = {
  bridge: BridgeHandlers<typeof mainWindowBridge>;
  openWindow: StudioWindows['open'];
  displays: { list: () => readonly Display[] };
  script: string;
  shortcuts: Omit<MonitorConfiguration, 'channels'>;
  pushToStudio: (channel: string) => void;
};

/** The one window that shows the program on another display. It composes nothing: the Studio sends it pictures. */
export const registerProgramMonitor = ({ bridge, openWindow, displays, script, shortcuts, pushToStudio }: Given) => {
  const own = createBridgeHandlers(programMonitorBridge);
  const frameChannel = own.eventChannel('programMonitor', 'onFrame');
  let monitor: StudioWindow | undefined;

  const close = () => monitor?.destroy();

  const create = () => {
    const window = openWindow({
      bounds: SIZE,
      minimumSize: MINIMUM_SIZE,
      frameless: true,
      backgroundColor: '#02030a',
      origin: ORIGIN,
      mayNavigate: () => false,
      bridge: {
        script,
        configuration: (): MonitorConfiguration => ({ channels: own.channels(), ...shortcuts }),
        call: own.call,
        receive: own.message,
      },
    });
    monitor = window;
    window.onClosed(() => {
      monitor = undefined;
      pushToStudio(bridge.eventChannel('app', 'onProgramMonitorClosed'));
    });
    // Without a frame and without its page, the window would have nothing to close it by.
    window.page.onGone(window.destroy);
    window.page.load(`${ORIGIN}/monitor.html`).then(window.show, window.destroy);
  };

  const restoreSize = (window: StudioWindow) => {
    const bounds = fittedBounds(window.bounds(), displays.list());
    if (!window.isFullScreen() && !window.isMaximized()) return window.setBounds(bounds);
    // The window manager first puts the window back where it was.
    const stop = window.onBoundsChanged(() => {
      if (window.isFullScreen() || window.isMaximized()) return;
      stop();
      window.setBounds(bounds);
    });
    window.restore();
  };

  bridge.answer('app', 'openProgramMonitor', () => {
    const reused = monitor !== undefined;
    if (monitor) monitor.focus();
    else create();
    return { ok: true as const, reused };
  });
  bridge.answer('app', 'closeProgramMonitor', () => {
    close();
    return { ok: true as const };
  });
  bridge.receive('app', 'sendProgramMonitorFrame', (frame) => {
    const forwarded = monitor && forwardedFrame(frame);
    if (forwarded) monitor?.page.push(frameChannel, forwarded);
  });
  own.receive('programMonitor', 'close', close);
  own.receive('programMonitor', 'toggleFullscreen', () => monitor?.setFullScreen(!monitor.isFullScreen()));
  own.receive('programMonitor', 'fit', () => monitor && restoreSize(monitor));
  own.receive('programMonitor', 'moveTo', ({ x, y }) => {
    if (monitor && !monitor.isFullScreen())
      monitor.setBounds({ ...monitor.bounds(), x: Math.round(x), y: Math.round(y) });
  });

  return { close };
};
