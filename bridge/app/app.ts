/*
 * Declares the calls and events of the domain `app`, and the payloads that some of them send. A
 * member built with `shapedCall` gets a small function from above the table, which turns
 * positional arguments into one object; a member built with `call` names its payload type
 * directly. `saveRecording` and `onCloseRequest` also pass a name of their own as a string.
 */
import { acknowledged, call, event, openCall, type Result, shapedCall } from '../declaration';
import type { CaptureExclusion, MirroredScreens } from '../devices/desktop';
import type { WholeRecording } from '../media/recording';
import { list, text } from '../shapes';

/** How this program describes itself to the service and to its pages. */
export type ClientMetadata = {
  appVersion: string;
  version: string;
  buildVersion: string;
  clientVersion: string;
  appBuildNumber: string;
  platform: 'desktop' | 'web';
  clientType: 'desktop' | 'web';
  deviceType: 'desktop' | 'web';
  devicePlatform: 'pc';
  registrationSource: 'studio_desktop' | 'studio_web';
  broadcastSource: 'studio_desktop' | 'studio_web';
  os: string;
  environment: string;
};
export type ClientEnvironment = ClientMetadata & { userApiBaseUrl: string; mediaApiBaseUrl: string };
export type StudioFiles = {
  root: string;
  subfolders: readonly string[];
  /** Which folder does not respond, and what takes its place until the next start; empty if all respond. */
  trouble: string;
};

/**
 * The comparison is strict: 1, 'true' or a missing argument all give `active: false`.
 */
const activeOnly = (active: boolean) => ({ active: active === true });
/**
 * Unlike `activeOnly`, this passes the value on unconverted, so `undefined` stays `undefined`.
 */
const enabledAsGiven = (enabled: boolean) => ({ enabled });
const kindAsGiven = (kind: string) => ({ kind });
const addressText = (url: string) => ({ url: text(url) });
/**
 * `excluded` counts only when it is exactly `true`, so a truthy 1 gives false. The ids become
 * strings, so a numeric id 7 goes out as '7'.
 */
const excludedSources = (excluded: boolean, sourceIds: readonly string[]) => ({
  excluded: excluded === true,
  sourceIds: list(sourceIds).map(String),
});

export const app = {
  domain: 'app',
  members: {
    version: call<undefined, string>(),
    getLaunchAtStartup: openCall(),
    environment: call<undefined, ClientEnvironment>(),
    studioFilesPath: call<undefined, StudioFiles>(),
    confirmClose: call<undefined, void>(),
    saveRecording: call<WholeRecording, Result<{ filePath: string }>>('recording:save'),
    setBroadcastPriority: shapedCall(activeOnly),
    setLaunchAtStartup: shapedCall(enabledAsGiven),
    openPrivacySettings: shapedCall(kindAsGiven),
    readBundledAsset: shapedCall<[url: string], { url: string }, Uint8Array>(addressText),
    setExcludedFromCapture: shapedCall<
      Parameters<typeof excludedSources>,
      ReturnType<typeof excludedSources>,
      CaptureExclusion
    >(excludedSources),
    rendererReady: acknowledged<undefined>(),
    heartbeat: acknowledged<undefined>(),
    onCloseRequest: event<undefined>('app:request-close'),
    onMirroredScreens: event<MirroredScreens>(),
  },
};
