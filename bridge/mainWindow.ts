import { account } from './account';
import { admission } from './admission';
import { analytics } from './analytics';
import { announcements } from './announcements';
import { app } from './app';
import { auth } from './auth';
import { clipboard } from './clipboard';
import { contactTickets } from './contactTickets';
import { dawAudio } from './dawAudio';
import type { Namespace, OfferedNamespace } from './declaration';
import { desktop } from './desktop';
import { devices } from './devices';
import { hardware } from './hardware';
import { assets } from './images';
import { invitations } from './invitations';
import { inviteSettings } from './inviteSettings';
import { logs } from './logs';
import { media } from './media';
import { nativeCapture } from './nativeCapture';
import { network } from './network';
import { pageStorage } from './pageStorage';
import { perf } from './perf';
import { platforms, telegram } from './platforms';
import { processAudio } from './processAudio';
import { production } from './production';
import { projects } from './projects';
import { publicProfile } from './publicProfile';
import { clips, recording, snapshot } from './recording';
import { roomEvents } from './roomEvents';
import { savedRtmp } from './savedRtmp';
import { stream } from './stream';
import { studioConfig } from './studioConfig';
import { windows } from './studioWindows';
import { updates } from './updates';
import { user } from './user';
import { watermark } from './watermark';
import { webOverlay } from './webOverlay';
import { workspaceLayout } from './workspaceLayout';

/** Every namespace of the main window's bridge, in the order in which the page gets them. Its domain declares it. */
export const mainWindowBridge = {
  studioConfig,
  pageStorage,
  app,
  windows,
  projects,
  updates,
  perf,
  hardware,
  auth,
  devices,
  desktop,
  admission,
  processAudio,
  dawAudio,
  nativeCapture,
  webOverlay,
  assets,
  recording,
  clips,
  snapshot,
  user,
  watermark,
  workspaceLayout,
  publicProfile,
  account,
  analytics,
  announcements,
  invitations,
  roomEvents,
  contactTickets,
  inviteSettings,
  network,
  savedRtmp,
  clipboard,
  logs,
  media,
  production,
  platforms,
  telegram,
  stream,
} as const satisfies Record<string, Namespace>;

/** What this kind of bridge can do, beside the methods that are present. */
export const desktopRuntime = {
  kind: 'desktop',
  capabilities: {
    desktopSourcePicker: true,
    nativeCapture: true,
    nativeFfmpeg: true,
    nativeFilePicker: true,
    localProjects: true,
    localRecording: true,
    snapshotExport: true,
    replayClipExport: true,
    programMonitorWindow: true,
    appUpdates: true,
    performanceProfiler: true,
    imageImport: true,
    watermarkEditing: true,
    socialSignIn: true,
    platformAccountConnection: true,
    remoteContributionInvites: true,
    remoteContributionJoin: true,
    thirdPartyRtmpIngest: true,
    veroChatPosting: true,
  },
} as const;

type Spaces = { [Space in keyof typeof mainWindowBridge]: OfferedNamespace<(typeof mainWindowBridge)[Space]> };

/**
 * `window.varnelo`. A member is there only when something serves it, so every namespace and member may be missing;
 * the Telegram sign-in stands inside `platforms`.
 */
export type VarNeloBridge = {
  [Space in Exclude<keyof Spaces, 'platforms' | 'telegram'>]?: Partial<Spaces[Space]>;
} & {
  platforms?: Partial<Spaces['platforms']> & { telegram?: Partial<Spaces['telegram']> };
  runtime?: { kind?: string; capabilities?: Record<string, boolean | undefined> };
};
