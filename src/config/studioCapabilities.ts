/*
 * Works out which features the Studio can offer on this page. `PRESENCE` holds one test per
 * feature, which looks for functions on the bridge and in some cases also at the runtime.
 * `readStudioCapabilities` finds the runtime, runs every test against the same bridge and combines
 * each result with what the bridge declares about itself. Nothing is cached, so each call reads
 * the page anew.
 */
import type { VarNeloBridge } from '../../bridge/mainWindow';
import { detectStudioRuntime, type PageGlobal, type StudioRuntime } from './studioRuntime';

type Bridge = VarNeloBridge;
/**
 * `given` carries what the bridge alone does not tell: the detected runtime and the page's own
 * globals.
 */
type Test = (bridge: Bridge, given: { isDesktop: boolean; global: PageGlobal }) => boolean;

/**
 * Checks only that the members are functions and calls none of them. A missing space gives
 * `undefined` through `?.`, which counts as absent.
 */
const all = (...members: unknown[]): boolean => members.every((member) => typeof member === 'function');
/**
 * Wraps a test so that it fails outside the desktop program, whatever the bridge contains. With
 * the runtime "web", a bridge that has `desktop.getSources` still gets no `desktopSourcePicker`.
 */
const onDesktop =
  (test: (bridge: Bridge) => boolean): Test =>
  (bridge, { isDesktop }) =>
    isDesktop && test(bridge);

/** The bridge functions that each feature needs. */
const PRESENCE = {
  desktopSourcePicker: onDesktop(({ desktop }) => all(desktop?.getSources)),
  nativeCapture: onDesktop(({ nativeCapture }) => all(nativeCapture?.available)),
  nativeFfmpeg: onDesktop(
    ({ stream }) => all(stream?.start) && (all(stream?.writePreviewChunk) || all(stream?.writeVideoChunk)),
  ),
  nativeFilePicker: onDesktop(({ assets }) => all(assets?.chooseImage)),
  localProjects: onDesktop(({ projects }) => projects !== undefined),
  localRecording: onDesktop(({ recording }) => all(recording?.start, recording?.append, recording?.stop)),
  // Entries without `onDesktop`, like this one, are also on for a web page whose bridge has the
  // functions.
  snapshotExport: ({ snapshot }) => all(snapshot?.save),
  replayClipExport: ({ clips }) => all(clips?.save),
  // The desktop program opens the window through the bridge, a web page through its own
  // `window.open`. Each runtime is tested only for the function that it uses.
  programMonitorWindow: ({ windows }, { isDesktop, global }) => all(isDesktop ? windows?.open : global.open),
  programMonitorDisplayChoice: onDesktop(({ windows }) => all(windows?.open)),
  sessionLogHistory: onDesktop(({ logs }) => all(logs?.folder)),
  appUpdates: onDesktop(({ updates }) => all(updates?.state)),
  performanceProfiler: onDesktop(({ perf }) => perf !== undefined),
  imageImport: ({ assets }) => all(assets?.chooseImage),
  webOverlaySources: onDesktop(({ webOverlay }) => all(webOverlay?.open)),
  dawAudio: onDesktop(({ dawAudio }) => all(dawAudio?.listInstances, dawAudio?.connect)),
  mediaFileSources: onDesktop(({ media }) => all(media?.chooseFile)),
  watermarkEditing: ({ watermark }) =>
    all(watermark?.chooseImage, watermark?.upload, watermark?.display, watermark?.resetDefault),
  socialSignIn: ({ auth }) => all(auth?.socialLogin),
  platformAccountConnection: ({ platforms }) => all(platforms?.connect, platforms?.logout),
  // Needs all twelve functions; the `&&` only splits a long list. If one is missing, the whole
  // feature is off.
  remoteContributionInvites: ({ production }) =>
    all(production?.create, production?.end, production?.createInvite, production?.listInvites) &&
    all(production?.revokeInvite, production?.listContributions, production?.setContributionAdmission) &&
    all(production?.setContributionTally, production?.setContributionControls, production?.revokeContribution) &&
    all(production?.listBackstageMessages, production?.sendBackstageMessage),
  remoteContributionJoin: ({ production }) =>
    all(production?.resolveInvite, production?.joinContribution) &&
    all(production?.heartbeatContribution, production?.disconnectContribution),
  thirdPartyRtmpIngest: ({ media }) => all(media?.createObsRtmpRelay),
  veroChatPosting: ({ user }) => all(user?.postComment),
} satisfies Record<string, Test>;

/**
 * Derived from the table, so a new entry in `PRESENCE` extends the type and the result without
 * further edits.
 */
export type StudioFeature = keyof typeof PRESENCE;
export type StudioCapabilities = { runtime: StudioRuntime; label: string } & Record<StudioFeature, boolean>;

/** Decides which features the page offers. The bridge must have the functions of a feature, and must not switch it off. */
export const readStudioCapabilities = (global?: PageGlobal): StudioCapabilities => {
  // Without a `window`, as in a plain Node process, the page counts as empty: the runtime is "web"
  // and every feature is off.
  const page = global ?? (typeof window === 'undefined' ? {} : window);
  const runtime = detectStudioRuntime(page);
  const bridge = page.varnelo ?? {};
  const declared = bridge.runtime?.capabilities ?? {};
  const given = { isDesktop: runtime === 'desktop', global: page };
  // A declaration can only switch a feature off. Undeclared leaves the decision to the test,
  // `false` or `null` denies the feature, and `true` still needs the functions to be there.
  const features = Object.entries(PRESENCE).map(([feature, isPresent]: [string, Test]) => [
    feature,
    (declared[feature] === undefined || Boolean(declared[feature])) && isPresent(bridge, given),
  ]);
  return {
    runtime,
    label: runtime === 'desktop' ? 'Desktop Studio' : 'Web Studio',
    ...(Object.fromEntries(features) as Record<StudioFeature, boolean>),
  };
};
