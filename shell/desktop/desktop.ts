import type { ChildProcess } from 'node:child_process';
import { join } from 'node:path';
import { newSecret } from '../pages/pageServer';
import { startChild } from '../processes/children';
import type { XConnection } from '../x11/connection';
import type { Display, Displays } from '../x11/displays';
import type { AreaChange, Size, Still, StillsAnswer, StillsJob, StreamAnswer, StreamJob, Target } from './jobs';
import { listWindows } from './windowList';

export type DesktopSource = {
  /** "screen:" and the display's id, or "window:", the window's number and ":0". */
  id: string;
  name: string;
  target: Target;
  /** The window is minimised or on another workspace, so there are no pixels to capture. */
  isHidden?: boolean;
  displayId?: string;
  processId?: number;
  thumbnail?: Still;
  icon?: Still;
};

export type DesktopQuestion = {
  types: readonly ('screen' | 'window')[];
  /** Limits the answer to the source with this id. */
  onlyId?: string;
  /** Without a size, no thumbnails are taken, and the answer comes immediately. */
  thumbnailSize?: Size;
};

/** Repeated thumbnails of the same sources. */
export type Stills = {
  /** Call it once at a time. A source has a thumbnail only when that has changed, and an icon only the first time. */
  list: (question: Omit<DesktopQuestion, 'thumbnailSize'>) => Promise<DesktopSource[]>;
  /** A list that is still being made then resolves without pictures. */
  close: () => void;
};

/** The screens and windows of the computer. */
export type Desktop = {
  list: (question: DesktopQuestion) => Promise<DesktopSource[]>;
  openStills: (size: Size) => Stills;
  /**
   * Starts a capture and returns the address from which a page of `origin` can read it, once. The capture ends when the
   * page stops reading. `failed` receives the reason if it ends in any other way.
   */
  capture: (source: DesktopSource, origin: string, failed: (reason: string) => void) => Promise<string>;
  /** Call it when the page stops reading this capture. The helper notices that by itself, unless it hangs. */
  releaseCapture: (address: string) => void;
  /** False when no capture was running. */
  endCaptures: () => boolean;
};

/** Longer than the callers' own deadlines. It only removes a helper that hangs. */
const ANSWER_WITHIN_MS = 30_000;

const RELEASED_ENDS_WITHIN_MS = 2000;

/** In a Wayland session, the X server has no picture of a display, only those of X11 programs. */
const hasDisplayPictures = (): boolean => process.env.XDG_SESSION_TYPE !== 'wayland';

/** From left to right. A display's id stays when another display comes or goes. */
export const screensOf = (displays: readonly Display[]): DesktopSource[] =>
  displays
    .toSorted(({ bounds: one }, { bounds: other }) => one.x - other.x || one.y - other.y)
    .map(({ id, connector, bounds }) => ({
      id: `screen:${id.replace(/[^\w-]/g, '_')}`,
      name: displays.length === 1 ? 'Entire screen' : `Screen ${connector}`,
      target: { area: bounds },
      displayId: id,
    }));

export const createDesktop = (connection: XConnection, displays: Displays): Desktop => {
  const helpers = new Set<ChildProcess>();
  const captures = new Map<string, ChildProcess>();

  const startHelper = (failed: (reason: string) => void = () => {}) => {
    const helper = startChild(process.execPath, [join(import.meta.dirname, 'captureHelper.js')], {
      stdio: ['ignore', 'ignore', 'pipe', 'ipc'],
    });
    helpers.add(helper);
    let complaint = '';
    helper.stderr?.on('data', (part) => {
      complaint += part;
    });
    let refuse = (_reason: Error) => {};
    helper.on('error', (error) => refuse(error));
    helper.once('close', (code, signal) => {
      helpers.delete(helper);
      const reason = complaint.trim() || `The capture helper ended (${signal ?? code}).`;
      refuse(new Error(reason));
      if (code !== 0 && !helper.killed) failed(reason);
    });

    const ask = <Answer>(job: StillsJob | StreamJob): Promise<Answer> => {
      const patience = setTimeout(() => helper.kill('SIGKILL'), ANSWER_WITHIN_MS);
      return new Promise<Answer>((resolve, reject) => {
        refuse = reject;
        helper.once('message', (message) => resolve(message as Answer));
        helper.send(job, (error) => error && reject(error));
      }).finally(() => clearTimeout(patience));
    };
    return { helper, ask };
  };

  const windows = async (): Promise<DesktopSource[]> =>
    (await listWindows(connection)).map(({ window, title, processId, isHidden }) => ({
      id: `window:${window}:0`,
      name: title,
      target: { window },
      processId,
      isHidden,
    }));

  const listSources = async ({ types, onlyId }: DesktopQuestion): Promise<DesktopSource[]> =>
    [
      ...(types.includes('screen') && hasDisplayPictures() ? screensOf(displays.list()) : []),
      ...(types.includes('window') ? await windows() : []),
    ].filter(({ id }) => onlyId === undefined || id === onlyId);

  const openStills = (size: Size): Stills => {
    const { helper, ask } = startHelper();
    let isClosed = false;
    return {
      list: async (question) => {
        const sources = await listSources(question);
        const targets = sources.map(({ target }) => target);
        const stills = await ask<StillsAnswer>({ kind: 'stills', targets, size }).catch((error): StillsAnswer => {
          if (isClosed) return [];
          throw error;
        });
        return sources.map((source, index) => ({ ...source, ...stills[index] }));
      },
      close: () => {
        isClosed = true;
        helper.kill();
      },
    };
  };

  return {
    list: (question) => {
      if (!question.thumbnailSize) return listSources(question);
      const stills = openStills(question.thumbnailSize);
      return stills.list(question).finally(stills.close);
    },
    openStills,
    capture: async ({ target, displayId }, origin, failed) => {
      const secret = newSecret();
      const { helper, ask } = startHelper(failed);
      const { port } = await ask<StreamAnswer>({ kind: 'stream', target, origin, secret });
      if (displayId !== undefined) {
        const tellArea = () =>
          helper.send({ area: displays.list().find(({ id }) => id === displayId)?.bounds } satisfies AreaChange);
        tellArea();
        helper.once('close', displays.onChanged(tellArea));
      }
      const address = `http://127.0.0.1:${port}/${secret}`;
      captures.set(address, helper);
      helper.once('close', () => captures.delete(address));
      return address;
    },
    releaseCapture: (address) => {
      const helper = captures.get(address);
      // Not immediately: if a capture ends while the page still reads it, the page removes its layers.
      if (helper) setTimeout(() => helper.kill('SIGKILL'), RELEASED_ENDS_WITHIN_MS).unref();
    },
    endCaptures: () => {
      for (const helper of helpers) helper.kill();
      return helpers.size > 0;
    },
  };
};
