/*
 * Gathers the namespaces of all domains into one object and derives from it the type of the bridge
 * that the page sees. `mainWindowBridge` is the source: a namespace added there reaches `Spaces`
 * and then `VarNeloBridge` without a second list. `satisfies` checks each entry against
 * `Namespace` but keeps its exact type, which the derived types depend on. `desktopRuntime` stands
 * apart as a constant with the bridge's kind and capabilities.
 */
import { account } from './account/account';
import { auth } from './account/auth';
import { contactTickets } from './account/contactTickets';
import { publicProfile } from './account/publicProfile';
import { user } from './account/user';
import { analytics } from './app/analytics';
import { announcements } from './app/announcements';
import { app } from './app/app';
import { clipboard } from './app/clipboard';
import { logs } from './app/logs';
import { network } from './app/network';
import { pageStorage } from './app/pageStorage';
import { perf } from './app/perf';
import { studioConfig } from './app/studioConfig';
import { windows } from './app/studioWindows';
import { updates } from './app/updates';
import { workspaceLayout } from './app/workspaceLayout';
import { platforms, telegram } from './broadcast/platforms';
import { savedRtmp } from './broadcast/savedRtmp';
import { stream } from './broadcast/stream';
import { watermark } from './broadcast/watermark';
import type { Namespace, OfferedNamespace } from './declaration';
import { dawAudio } from './devices/dawAudio';
import { desktop } from './devices/desktop';
import { devices } from './devices/devices';
import { hardware } from './devices/hardware';
import { nativeCapture } from './devices/nativeCapture';
import { processAudio } from './devices/processAudio';
import { admission } from './guests/admission';
import { invitations } from './guests/invitations';
import { inviteSettings } from './guests/inviteSettings';
import { production } from './guests/production';
import { roomEvents } from './guests/roomEvents';
import { assets } from './media/images';
import { media } from './media/media';
import { projects } from './media/projects';
import { clips, recording, snapshot } from './media/recording';
import { webOverlay } from './media/webOverlay';

/**
 * Every namespace of the main window's bridge, in the order in which the page gets them. Each domain declares its own.
 */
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

/** The features of this kind of bridge, in addition to the methods that are present. */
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

/**
 * Takes its keys from the object itself and lets `OfferedNamespace` turn each declaration into
 * what the page may use.
 */
type Spaces = { [Space in keyof typeof mainWindowBridge]: OfferedNamespace<(typeof mainWindowBridge)[Space]> };

/**
 * The type of `window.varnelo`. A member exists only when a handler serves it, so every namespace and member may be
 * missing. The Telegram sign-in is inside `platforms`.
 */
export type VarNeloBridge = {
  /**
   * These two are excluded because they are declared below in nested form; otherwise `telegram`
   * would also be offered at the top level. The `?` covers a missing namespace and `Partial` a
   * missing member, so a page writes `media?.listLibrary?.()`.
   */
  [Space in Exclude<keyof Spaces, 'platforms' | 'telegram'>]?: Partial<Spaces[Space]>;
} & {
  /**
   * In `mainWindowBridge`, `telegram` stands beside `platforms`, but here it is inside it. Code
   * that uses the object's keys as paths must treat this one differently.
   */
  platforms?: Partial<Spaces['platforms']> & { telegram?: Partial<Spaces['telegram']> };
  /**
   * Wider than `desktopRuntime`: any kind and any capability name fits, and a capability that is
   * not listed reads as `undefined`.
   */
  runtime?: { kind?: string; capabilities?: Record<string, boolean | undefined> };
};
