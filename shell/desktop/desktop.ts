import type { ChildProcess } from 'node:child_process';
import { join } from 'node:path';
import { startChild } from '../children';
import { newSecret } from '../pageServer';
import type { XConnection } from '../x11/connection';
import type { Display, Displays } from '../x11/displays';
import type { AreaChange, Size, Still, StillsAnswer, StillsJob, StreamAnswer, StreamJob, Target } from './jobs';
import { listWindows } from './windowList';

export type DesktopSource = {
  /** "screen:" and the display's connector, or "window:", the window's number and ":0". */
  id: string;
  name: string;
  target: Target;
  displayId?: string;
  processId?: number | undefined;
  thumbnail?: Still | undefined;
  icon?: Still | undefined;
};

export type DesktopQuestion = {
  types: readonly ('screen' | 'window')[];
  /** Of these types only the source with this id. */
  onlyId?: string;
  /** Without a size no pictures are taken, and the answer comes at once. */
  thumbnailSize?: Size;
  withIcons?: boolean;
};

/** The screens and windows of the computer. */
export type Desktop = {
  list: (question: DesktopQuestion) => Promise<DesktopSource[]>;
  /**
   * Starts a capture and gives the address at which a page of `origin` collects it, once. The capture ends when that
   * page stops reading. `failed` hears why one ended otherwise.
   */
  capture: (source: DesktopSource, origin: string, failed: (reason: string) => void) => Promise<string>;
  /** False when none ran. */
  endCaptures: () => boolean;
};

/** Beyond the deadlines of those who ask: a helper that hangs must not stay for good. */
const ANSWER_WITHIN_MS = 30_000;

/** From left to right. Id and name stay with the connector, also when another display comes or goes. */
export const screensOf = (displays: readonly Display[]): DesktopSource[] =>
  displays
    .toSorted(({ bounds: one }, { bounds: other }) => one.x - other.x || one.y - other.y)
    .map(({ id, bounds }) => ({
      id: `screen:${id.replace(/[^\w-]/g, '_')}`,
      name: displays.length === 1 ? 'Entire screen' : `Screen ${id}`,
      target: { area: bounds },
      displayId: id,
    }));

export const createDesktop = (connection: XConnection, displays: Displays): Desktop => {
  const helpers = new Set<ChildProcess>();

  const startHelper = <Answer>(job: StillsJob | StreamJob, failed: (reason: string) => void = () => {}) => {
    const helper = startChild(process.execPath, [join(import.meta.dirname, 'captureHelper.js')], {
      stdio: ['ignore', 'ignore', 'pipe', 'ipc'],
    });
    helpers.add(helper);
    let complaint = '';
    helper.stderr?.on('data', (part) => {
      complaint += part;
    });
    const patience = setTimeout(() => helper.kill('SIGKILL'), ANSWER_WITHIN_MS);
    const answer = new Promise<Answer>((resolve, reject) => {
      helper.once('message', (message) => resolve(message as Answer));
      helper.on('error', reject);
      helper.once('close', (code, signal) => {
        helpers.delete(helper);
        const reason = complaint.trim() || `The capture helper ended (${signal ?? code}).`;
        reject(new Error(reason));
        if (code !== 0 && !helper.killed) failed(reason);
      });
    }).finally(() => clearTimeout(patience));
    helper.send(job);
    return { helper, answer };
  };

  const windows = async (): Promise<DesktopSource[]> =>
    (await listWindows(connection)).map(({ window, title, processId }) => ({
      id: `window:${window}:0`,
      name: title,
      target: { window },
      processId,
    }));

  return {
    list: async ({ types, onlyId, thumbnailSize: size, withIcons = false }) => {
      const sources = [
        ...(types.includes('screen') ? screensOf(displays.list()) : []),
        ...(types.includes('window') ? await windows() : []),
      ].filter(({ id }) => onlyId === undefined || id === onlyId);
      if (!size || sources.length === 0) return sources;
      const targets = sources.map(({ target }) => target);
      const { helper, answer } = startHelper<StillsAnswer>({ kind: 'stills', targets, size, withIcons });
      const stills = await answer.finally(() => helper.kill());
      return sources.map((source, index) => ({ ...source, ...stills[index] }));
    },
    capture: async ({ target, displayId }, origin, failed) => {
      const secret = newSecret();
      const { helper, answer } = startHelper<StreamAnswer>({ kind: 'stream', target, origin, secret }, failed);
      const { port } = await answer;
      if (displayId !== undefined) {
        const tellArea = () =>
          helper.send({ area: displays.list().find(({ id }) => id === displayId)?.bounds } satisfies AreaChange);
        tellArea();
        helper.once('close', displays.onChanged(tellArea));
      }
      return `http://127.0.0.1:${port}/${secret}`;
    },
    endCaptures: () => {
      for (const helper of helpers) helper.kill();
      return helpers.size > 0;
    },
  };
};
