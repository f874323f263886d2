import type { Result } from '../../bridge/declaration';
import type { mainWindowBridge, StudioDisplay, StudioDisplayList } from '../../bridge/mainWindow';
import type { Display, Displays, Page } from '../../shell/index';
import type { BridgeHandlers } from '../ipc/bridgeHandlers';

/** The shell names no primary display: the one at the desktop's origin is where its panels and menus are. */
export const describeDisplays = (displays: readonly Display[]): StudioDisplay[] => {
  const primary = displays.find(({ bounds }) => bounds.x === 0 && bounds.y === 0) ?? displays[0];
  return displays.map((display) => ({
    ...display,
    label: display.id.trim().slice(0, 200) || 'Display',
    scaleFactor: 1,
    rotation: 0,
    internal: /^(eDP|LVDS|DSI)/i.test(display.id),
    primary: display === primary,
  }));
};

type Given = {
  bridge: Pick<BridgeHandlers<typeof mainWindowBridge>, 'answer' | 'eventChannel'>;
  displays: Displays;
  isOwner: (page: Page) => boolean;
  push: (channel: string, payload: unknown) => void;
};

/** Tells the main window's page which displays there are, and when one comes or goes. */
export const registerStudioDisplays = ({ bridge, displays, isOwner, push }: Given): void => {
  const list = () => describeDisplays(displays.list());
  bridge.answer(
    'windows',
    'listDisplays',
    (_request, sender): Result<StudioDisplayList> =>
      isOwner(sender)
        ? { ok: true, protocolVersion: 1, displays: list() }
        : { ok: false, code: 'UNAUTHORIZED_SENDER', message: 'Only the Studio owner can list displays.' },
  );
  displays.onChanged(() =>
    push(bridge.eventChannel('windows', 'onRegistryChanged'), { protocolVersion: 1, windows: [], displays: list() }),
  );
};
