/** What the host tells the main window's page before its code runs. */
export type MainWindowConfiguration = {
  channels: string[];
  /** False where the service takes no guests. */
  hasGuests: boolean;
  environment: string;
  /** Where the servers on this computer listen, when this run uses them. */
  localServers?: { user: string; media: string } | undefined;
  /** Where local media is served, for this launch only. */
  localMediaPath: string;
  devToolsAllowed: boolean;
  platform: string;
};

/** The same for a window that has its bridge from the Studio's page. */
export type WindowConfiguration = Pick<MainWindowConfiguration, 'devToolsAllowed' | 'platform'>;
