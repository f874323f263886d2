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
import type { ServerUrls } from './config/URL';
import type { MediaTools } from './ffmpeg/search';
import type { AccountSettings } from './files/accountSettings';
import type { StudioFiles } from './files/studioFiles';
import type { BridgeHandlers } from './ipc/bridgeHandlers';
import type { ProductionLog } from './logging/productionLog';
import type { ProviderRoad } from './oauth/providerRoad';
import type { MainWindow } from './windows/mainWindow';

/**
 * What the domains of the host share. Each gets all of it, and names in its own `Given` what it takes. The types do not
 * show the rest, which is there all the same: whoever spreads a `Given` writes its own fields after it.
 */
export type Shared = {
  bridge: BridgeHandlers<typeof mainWindowBridge>;
  mainWindow: MainWindow;
  /** Of the Studio's pages. */
  origin: string;

  clients: ServerClients;
  urls: ServerUrls;
  env: NodeJS.ProcessEnv;
  account: AccountSession;
  /** Leads the operator to a provider's page and back. */
  browser: ProviderRoad;

  /** The program's own state. What the operator makes lies in `studioFiles`. */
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
  chooseFileToSave: (choice: FileToSave) => Promise<string | undefined>;
  chooseFolder: (choice: FolderChoice) => Promise<string | undefined>;
  showItemInFolder: (file: string) => Promise<void>;
  openFolder: (folder: string) => Promise<void>;
  /** Whatever the Studio's pages play comes from this process or from one that it has started. */
  browserProcessId: () => number | undefined;
  findMediaTools: () => MediaTools | undefined;

  log: ProductionLog;
  /** A line of the event log that the operator sees. */
  tellPage: (line: string) => void;
  /** For whoever reads the console. No password, code, token or detail of a person is ever given to it. */
  diagnose: (line: string, details?: Record<string, unknown>) => void;
};
