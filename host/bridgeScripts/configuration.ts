/** What the host tells the main window's page before its code runs. */
export type MainWindowConfiguration = {
  channels: string[];
  environment: string;
  /** Where local media is served, for this launch only. */
  localMediaPath: string;
  devToolsAllowed: boolean;
  platform: string;
};
