/*
 * Puts the shell together from its parts and re-exports what the host may use of them.
 * `createShell` sets up the page server and the application's closing steps at once, but the
 * browser and its windows exist only after `start`. Both are kept in variables that the closing
 * steps and the getters read when they are called, so these also work before `start`, when there
 * is nothing to close.
 */
import { spawn } from 'node:child_process';
import { type Application, createApplication } from './application';
import { type BrowserSwitches, createBrowser, killGroup } from './chromium/browser';
import { otherComputer, removeMark } from './chromium/profileMark';
import { createDesktop, type Desktop } from './desktop/desktop';
import { createPageServer, newSecret, type PageServer } from './pages/pageServer';
import { createInstanceLock, type InstanceLock } from './processes/instanceLock';
import { createWindows, type StudioWindows } from './windows';
import { connectToDisplay } from './x11/connection';
import { type Displays, watchDisplays } from './x11/displays';
import { watchNativeWindows } from './x11/nativeWindows';

export type { Application } from './application';
export { createDeferred, type Deferred } from './deferred';
export type { Desktop, DesktopQuestion, DesktopSource, Stills } from './desktop/desktop';
export {
  chooseFile,
  chooseFiles,
  chooseFileToSave,
  chooseFolder,
  type FileChoice,
  type FileToSave,
  type FolderChoice,
} from './dialogs/fileDialog';
export { askQuestion, type Message, type Question, showError } from './dialogs/messageDialog';
export type { PageTransport } from './pages/messages';
export { ABORTED, BROWSER_ENDED, type Page } from './pages/page';
export type { PageAnswer, PageHandler, PageRequest, PageServer, RawHandler } from './pages/pageServer';
export {
  /** @internal */
  findProgram,
  startChild,
} from './processes/children';
export { listDeviceUsers } from './processes/deviceUsers';
export { blockPowerSaving, descendsFrom, setOwnPriority } from './processes/processes';
export { createProcessLoad, type ProcessKind, type ProcessLoad } from './processes/processLoad';
export { takeName } from './processes/takeName';
export { createQueue, type Queue } from './queue';
export { createSignal, type Listen } from './signal';
export { listenToPrograms } from './sound/programs';
export { watchSoundDevices } from './sound/soundDevices';
export { hasSoundServer } from './sound/soundServer';
export { listCameraPorts } from './system/cameraPorts';
export { type Clipboard, systemClipboard } from './system/clipboard';
export { showItemInFolder } from './system/fileManager';
export { systemFolders } from './system/folders';
export { type LinkState, openInDefaultBrowser, registerLinkScheme } from './system/links';
export { createNotifications, type Notifications } from './system/notifications';
export { createSecrets, type Secrets } from './system/secrets';
export type { PageFailure, PageSize } from './webPages/messages';
export { createWebPages, type WebPages } from './webPages/webPages';
export type { StudioWindow, StudioWindows, WindowOptions } from './windows';
export type { Display, Displays, Rectangle } from './x11/displays';
export { newSecret };

export type Shell = {
  application: Application;
  instanceLock: InstanceLock;
  pages: PageServer;
  /**
   * The name of the other computer on which the profile seems to be in use. The browser opens only after
   * `releaseProfile`.
   */
  profileUsedOn: () => string | undefined;
  releaseProfile: () => void;
  /** Everything that a page plays comes from this process or one of its descendants. */
  browserProcessId: () => number | undefined;
  /** Its name and version; empty while it is not running. */
  browserVersion: () => Promise<string>;
  /** Connects to the display and starts the server. After that, windows can be opened. */
  start: () => Promise<{ windows: StudioWindows; displays: Displays; desktop: Desktop }>;
};

type Given = BrowserSwitches & {
  /**
   * A function, because the folder is looked up at each use and not when the shell is created.
   */
  profileFolder: () => string;
  /** The host names under which pages are served. Each has its own storage and permissions. */
  hosts: readonly string[];
  trustedOrigins: readonly string[];
};

/** The desktop shell: everything that the host needs from the operating system and the browser. */
export const createShell = ({ hosts, ...given }: Given): Shell => {
  // Created here but not yet started. `start` does that, and only afterwards reads the port.
  const pages = createPageServer(hosts);
  let browser: ReturnType<typeof createBrowser> | undefined;
  let windows: StudioWindows | undefined;

  const application = createApplication({
    // Asks every window to close and then looks at the list again. True means that none is left,
    // which also holds before `start`; if one of three windows stays in the list, the result is
    // false.
    closeWindows: () => {
      for (const window of windows?.all() ?? []) window.close();
      return (windows?.all() ?? []).length === 0;
    },
    // The order matters: the server keeps running until the browser has ended, so pages that are
    // still closing can reach their host.
    release: async () => {
      await browser?.end();
      pages.stop();
    },
    // The short way out: it kills the browser's process group without asking the browser to end,
    // and does not stop the page server.
    releaseNow: () => killGroup(browser?.processId()),
    startAgain: () => {
      // `argv` lacks the options meant for Node itself, so `execArgv` goes back in front. For
      // `node --inspect main.js a`, `argv` holds node, main.js and a, `execArgv` holds
      // `--inspect`, and the new process gets the same command again. This `given` hides the outer
      // one and holds only the arguments.
      const [program, ...given] = process.argv;
      // Being detached and unreferenced, the new process does not keep this one running and can
      // outlive it. It goes on using the same input and output.
      spawn(program ?? process.execPath, [...process.execArgv, ...given], { detached: true, stdio: 'inherit' }).unref();
    },
  });

  return {
    application,
    instanceLock: createInstanceLock(),
    pages,
    profileUsedOn: () => otherComputer(given.profileFolder()),
    releaseProfile: () => removeMark(given.profileFolder()),
    browserProcessId: () => browser?.processId(),
    browserVersion: async () => (await browser?.version()) ?? '',
    start: async () => {
      // Neither needs the other, so they run side by side. If one fails, `start` rejects before a
      // browser is created.
      const [connection] = await Promise.all([connectToDisplay(), pages.start()]);
      // Both watchers share the one connection to the display, which the desktop uses as well.
      const [displays, nativeWindows] = await Promise.all([watchDisplays(connection), watchNativeWindows(connection)]);
      // Needs the server's port and the watched windows, so it comes after both waits. From here
      // on, the closing steps find a browser to end.
      browser = createBrowser({ ...given, serverPort: pages.port, nativeWindows });
      windows = createWindows({ browser, server: pages, displays });
      return { windows, displays, desktop: createDesktop(connection, displays) };
    },
  };
};
