import type { mainWindowBridge } from '../bridge/mainWindow';
import type {
  Clipboard,
  Desktop,
  Displays,
  FileChoice,
  FileToSave,
  FolderChoice,
  Secrets,
  systemFolders,
} from '../shell/index';
import type { ServerClients } from './api/serverClients';
import type { AccountSession } from './auth/accountSession';
import type { ServerUrls } from './config/serverUrls';
import type { MediaTools } from './ffmpeg/search';
import type { AccountSettings } from './files/accountSettings';
import type { StudioFiles } from './files/studioFiles';
import type { HostLog } from './hostLog/hostLog';
import type { BridgeHandlers } from './ipc/bridgeHandlers';
import type { ProviderFlow } from './oauth/providerFlow';
import type { MainWindow } from './windows/mainWindow';

/**
 * What the domains of the host share. Each domain gets the whole object, and lists the parts that it uses in its own
 * `Given`. The other parts are there as well, although the types do not show them. So when you spread a `Given`, write
 * your own fields after it.
 */
export type Shared = {
  bridge: BridgeHandlers<typeof mainWindowBridge>;
  mainWindow: MainWindow;
  /** The origin of the Studio's pages. */
  origin: string;

  clients: ServerClients;
  urls: ServerUrls;
  env: NodeJS.ProcessEnv;
  account: AccountSession;
  /** Takes the operator to a provider's page and back. */
  browser: ProviderFlow;

  /** The program's own data. The operator's files are in `studioFiles`. */
  profileFolder: string;
  studioFiles: StudioFiles;
  /** The folders that the account has chosen. */
  settings: AccountSettings;
  secrets: Secrets;

  folders: ReturnType<typeof systemFolders>;
  displays: Displays;
  desktop: Desktop;
  clipboard: Clipboard;
  chooseFile: (choice: FileChoice) => Promise<string | undefined>;
  /** Empty when the dialog was closed without a choice. */
  chooseFiles: (choice: FileChoice) => Promise<string[]>;
  chooseFileToSave: (choice: FileToSave) => Promise<string | undefined>;
  chooseFolder: (choice: FolderChoice) => Promise<string | undefined>;
  showItemInFolder: (file: string) => Promise<void>;
  openFolder: (folder: string) => Promise<void>;
  /** Everything that the Studio's pages play comes from this process or one of its descendants. */
  browserProcessId: () => number | undefined;
  findMediaTools: () => MediaTools | undefined;

  log: HostLog;
  /** Writes a line to the event log, which the operator sees. */
  tellPage: (line: string) => void;
  /** Writes to the console, for developers. It never receives passwords, codes, tokens or personal details. */
  diagnose: (line: string, details?: Record<string, unknown>) => void;
};
