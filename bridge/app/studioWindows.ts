import { call, event, type Failure, message, type Result, shapedCall, shapedMessage } from '../declaration';

export type Rectangle = { x: number; y: number; width: number; height: number };

export type StudioDisplay = {
  id: string;
  label: string;
  bounds: Rectangle;
  /** The display without the desktop's own panels. */
  workArea: Rectangle;
  scaleFactor: number;
  rotation: number;
  /** The display is built into the computer. */
  internal: boolean;
  primary: boolean;
};

export type WindowMode = 'windowed' | 'fullscreen';

/** Where and how a window is shown. Missing fields stay as they were. */
export type WindowPlacement = {
  displayId?: string;
  bounds?: Partial<Rectangle>;
  mode?: WindowMode;
  alwaysOnTop?: boolean;
};

type Size = { width: number; height: number };

export type StudioWindowRequest = {
  surface: string;
  /** Tells windows of the same surface apart. A second request with the same key brings the first window forward. */
  instanceKey?: string;
  /** Always opens another window. All of them share one remembered position, for the next one that opens. */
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
  /** The window's content has not loaded yet. */
  isLoading: boolean;
  /** Why the window is not where it was put; empty when it is. */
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
    /** The Studio is back: windows that are still open show it again. */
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
