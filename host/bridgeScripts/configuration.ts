/** The values that the main window's page gets before its code runs. */
export type MainWindowConfiguration = {
  channels: string[];
  /** False when the service accepts no guests. */
  hasGuests: boolean;
  environment: string;
  /** The addresses of the servers on this computer, if this run uses them. */
  localServers?: { user: string; media: string };
  /** The path that serves local media. It is new with each launch. */
  localMediaPath: string;
  devToolsAllowed: boolean;
  platform: string;
};

/** The same, for a window that uses the bridge of the Studio's page. */
export type WindowConfiguration = Pick<MainWindowConfiguration, 'devToolsAllowed' | 'platform'>;
