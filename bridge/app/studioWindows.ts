import { call, event, type Failure, message, type Result, shapedCall, shapedMessage } from '../declaration';

export type Rectangle = { x: number; y: number; width: number; height: number };

export type StudioDisplay = {
  id: string;
  label: string;
  bounds: Rectangle;
  /** Without what the desktop keeps for itself. */
  workArea: Rectangle;
  scaleFactor: number;
  rotation: number;
  /** Built into the computer. */
  internal: boolean;
  primary: boolean;
};

export type WindowMode = 'windowed' | 'fullscreen';

/** Where and how a window is shown; what is left out stays as it was. */
export type WindowPlacement = {
  displayId?: string;
  bounds?: Partial<Rectangle>;
  mode?: WindowMode;
  alwaysOnTop?: boolean;
};

type Size = { width: number; height: number };

export type StudioWindowRequest = {
  surface: string;
  /** Tells apart the windows of one surface. A second request for the same brings the first window forward. */
  instanceKey?: string;
  /** One more window in any case. All of them share the place at which the next one opens. */
  isFurther?: boolean;
  title: string;
  size: Size;
  minimumSize: Size;
  placement?: WindowPlacement;
};

export type StudioWindowDescriptor = {
  windowId: string;
  surface: string;
  instanceKey: string;
  title: string;
  bounds: Rectangle;
  displayId: string;
  mode: WindowMode;
  alwaysOnTop: boolean;
  /** Its content is not there yet. */
  isLoading: boolean;
  /** Why the window stands elsewhere than it was put; empty when it does not. */
  warning: string;
};

export type StudioWindowRegistry = { windows: StudioWindowDescriptor[]; displays: StudioDisplay[] };
export type OpenedStudioWindow = { ok: true; reused: boolean; window: StudioWindowDescriptor } | Failure;

const windowById = (windowId: string) => ({ windowId });

export const windows = {
  domain: 'studio-window',
  members: {
    listDisplays: call<undefined, Result<{ displays: StudioDisplay[] }>>(),
    list: call<undefined, Result<StudioWindowRegistry>>(),
    /** The Studio is there again: what was open shows it. */
    resume: call<undefined, Result<StudioWindowRegistry>>(),
    open: call<StudioWindowRequest, OpenedStudioWindow>(),
    setPresentation: call<{ windowId: string } & WindowPlacement, Result<{ window: StudioWindowDescriptor }>>(),
    focus: shapedCall(windowById),
    close: shapedCall(windowById),
    /** The window's content is drawn. */
    ready: shapedMessage(windowById),
    closeAll: message<undefined>(),
    focusOwner: call<undefined, Result>(),
    onRegistryChanged: event<StudioWindowRegistry>(),
  },
};
