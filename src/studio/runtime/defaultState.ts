/*
 * Builds the complete state of a Studio that is off air and has no scenes, sources or
 * destinations. Most values are fixed, but the chosen devices and monitoring come from local
 * storage, the watermark from the user and the online flag from the browser, so two calls may give
 * different results. The constants for quality, the contributor session and the relays are also
 * exported, and the state takes shallow copies of them.
 */
import { DEFAULT_VARNELO_WATERMARK_URL } from '../../../bridge/auth';
import { defaultOverlayBoxes, emptyAspectLayouts, type SourceFlags } from '../composition';
import { defaultChannels } from '../sound';
import * as devices from './devicePreferences';
import type { ContributorSession, OutputQuality, Relay, StudioUser, WatermarkDraft } from './records';
import type { StudioState } from './state';

/**
 * A default state names this scene as active while its list of scenes is still empty, so a lookup
 * of the active scene can find nothing until a scene is added.
 */
export const MAIN_SCENE_ID = 'scene-main';

/**
 * Every value is a plain string, number or boolean, so the spread in `createDefaultStudioState` is
 * a full copy. A nested object added here would be shared by all states made from it.
 */
export const defaultQuality: Readonly<OutputQuality> = {
  mode: 'Auto',
  resolution: '1920x1080',
  fps: 30,
  videoBitrate: 5000,
  audioBitrate: 128,
  encoder: 'libx264',
  ingestProtocol: 'RTMP',
  lowLatency: true,
  recordLocal: false,
  outputMode: 'Balanced',
  orientation: 'landscape',
  recordingFormat: 'mp4',
};

const flags = (visible: boolean): SourceFlags => ({ enabled: false, visible, locked: false });
/**
 * `createDefaultStudioState` takes only the keys from this record and makes each source invisible.
 * `mainCamera`, for example, is visible here but starts with `visible: false` in a new state. A
 * key added here therefore also appears in `sources` of a new state.
 */
export const defaultSourceFlags: Readonly<Record<string, SourceFlags>> = {
  mainCamera: flags(true),
  gameCapture: flags(true),
  screenShare: flags(true),
  obsRelay: flags(true),
  customImage: flags(true),
  logoOverlay: flags(false),
  alertBox: flags(false),
  chatBox: flags(false),
  background: flags(false),
};

/**
 * Both spreads flow into one flat list of thirteen keys. A platform that is not listed has no
 * entry in the default `platformConnections` and `platformStatuses`, and reads as undefined there
 * instead of `false` or `'initial'`.
 */
const PLATFORMS = [
  ...['facebook', 'youtube', 'linkedin', 'twitch', 'rtmp', 'instagram', 'tiktok', 'kick', 'telegram'],
  ...['amazonVero', 'vimeo', 'snapstream', 'varnelo'],
];
/**
 * Each call makes a new record, but puts the same value under every key. That suits `false` and
 * `'initial'`; an object passed here would be shared by all platforms.
 */
const forEachPlatform = <Value>(value: Value): Record<string, Value> =>
  Object.fromEntries(PLATFORMS.map((platform) => [platform, value]));

/**
 * The state copies this list but not the relay objects in it. A relay has to be replaced and not
 * changed in place, or the change would show up in every state created later.
 */
export const defaultRelays: readonly Relay[] = [
  {
    id: 'relay-multi',
    name: 'Multi-device production relay',
    sourceType: 'multi-device',
    status: 'waiting',
    viewerLabel: 'Multiple devices',
    deviceCount: 0,
    stage: 'hidden',
    enabled: false,
  },
];

/**
 * The phase `idle` is not among those that `isContributing` accepts, so a new Studio counts as
 * nobody's guest. `output: 'program'` does not put it on air either: `isOnAir` asks for the phase
 * `vero` and a `tallyState` of `program`. `isOwnPhone` is left out, so a session that begins
 * without setting it counts as another's show.
 */
export const initialContributorSession: Readonly<ContributorSession> = {
  phase: 'idle',
  inviteCode: '',
  output: 'program',
  label: 'Studio Vero',
  production: null,
  owner: null,
  supportedSources: [],
  contributionId: '',
  tallyState: 'idle',
  startedAt: null,
  retryAttempt: 0,
  metrics: null,
  message: '',
};

/**
 * The user's own setting wins, then the known draft, then the default. The logo setting is tested
 * by type, so a user's `false` is kept even if the known draft says `true`. The URL is chosen with
 * `||`, so an empty one falls through to the next candidate. Only these two values are taken from
 * `known`: a picked local file and the `dirty` and `saving` marks are dropped. The user may be
 * null, but one that is given must have `subscription.streamingSettings`.
 */
export const watermarkDraftOf = (user: StudioUser | null, known?: Partial<WatermarkDraft>): WatermarkDraft => ({
  displayLogo:
    typeof user?.subscription.streamingSettings.displayLogo === 'boolean'
      ? user.subscription.streamingSettings.displayLogo
      : (known?.displayLogo ?? true),
  watermarkURL: user?.watermarkURL || known?.watermarkURL || DEFAULT_VARNELO_WATERMARK_URL,
  localFileName: '',
  localFilePath: '',
  base64: '',
  dirty: false,
  saving: false,
});

/** A Studio in which nothing has been made yet. What was saved is laid over it. */
export const createDefaultStudioState = (user: StudioUser | null): StudioState => ({
  devicesReady: false,
  cameras: [],
  microphones: [],
  speakers: [],
  selectedCameraId: devices.loadSelectedCameraId(),
  selectedMicrophoneId: devices.loadSelectedMicrophoneId(),
  selectedAudioInterfaceId: devices.loadPreferredAudioInterfaceId(),
  audioInterfaceUnavailable: false,
  deviceSetupOpen: false,
  selectedSpeakerId: devices.loadSelectedSpeakerId(),
  monitoringEnabled: devices.loadMonitoringEnabled(),
  isCameraOn: false,

  isVero: false,
  isStartingVero: false,
  isRecordingLocal: false,
  recordingBytes: 0,
  recordingStartedAt: null,
  recordLocally: false,
  replayAvailable: false,
  veroStartedAt: null,
  veroStreamId: '',
  veroSource: null,
  remoteVeroPlaybackUrl: '',
  veroDestinationIds: [],
  veroSetup: null,
  reconnectingDestinationIds: [],
  veroDestinationUpdating: false,
  streamTitle: '',
  streamMetrics: { fps: 0, bitrateKbps: 0, speed: '0x', time: '00:00:00.00' },
  veroFailure: null,
  recoveryBanner: null,
  veroGapSeconds: null,
  silentVeroWarning: null,
  placeholderApproval: null,

  chatData: [],
  viewCount: {},
  reactionCount: 0,
  sessionAnalytics: { peakViewers: 0, chatMessagesTotal: 0, viewerSamples: [] },
  chatSocketStatus: 'idle',
  chatReady: true,

  orientation: 'landscape',
  cameraBox: { x: 589, y: 87, w: 254, h: 185 },
  imageBox: { x: 128, y: 93, w: 277, h: 156, rotation: 0 },
  imageLayers: [],
  screenShares: [],
  continuousBackgroundSourceId: null,
  cameraSources: [],
  remoteSources: [],
  webSources: [],
  mediaSources: [],
  textSources: [],
  layerOrder: [],
  overlayBoxes: defaultOverlayBoxes('landscape'),
  aspectLayouts: emptyAspectLayouts(),
  quality: { ...defaultQuality },
  scenes: [],
  activeScene: MAIN_SCENE_ID,
  sources: Object.fromEntries(Object.keys(defaultSourceFlags).map((key) => [key, flags(false)])),
  sourceOrder: [],
  sourceCustomNames: {},
  sourceAssetNames: {},
  drawingTool: 'select',
  drawingColor: '#b980ff',
  drawingSize: 4,
  drawingBrush: 'pen',
  drawingRevision: 0,
  drawingStrokes: [],

  programMonitorOpen: false,
  studioScreenMode: 'studio',
  programTakeEpoch: 0,
  programWorkerEpoch: 0,
  veroSync: false,
  veroSyncTransition: 'cut',
  fadeSeconds: 0.4,

  restingChannels: {},
  channels: { ...defaultChannels, Mic: { ...defaultChannels.Mic, gain: 78, muted: true } },
  outputMonitoring: { phase: 'off', requestedSinkId: null, activeSinkId: null },
  speakingWhileMutedHint: false,

  destinations: [],
  destinationDraft: { name: '', rtmpUrl: '', streamKey: '', accountId: '' },
  editingDestinationId: null,
  broadcastHubOpen: false,
  broadcastHubRequestedPlatform: null,
  selectedHubPlatform: 'facebook',
  platformConnections: forEachPlatform(false),
  platformStatuses: forEachPlatform('initial'),
  platformAvailability: {},
  platformAccounts: [],
  platformLoading: false,
  platformLoadingKey: null,
  platformConnectionPendingKey: null,
  platformError: null,

  settingsOpen: false,
  settingsSection: 'stream',
  sourceMenuOpen: null,
  addSourceMenuOpen: false,
  screenPickerOpen: false,
  screenSources: [],
  pendingCaptureKind: null,
  screenShareMode: 'focusContent',
  screenShareSound: true,
  noticeModal: null,
  obsRtmpModal: null,

  remoteProduction: null,
  remoteInvite: null,
  contributionJoinOpen: false,
  contributorSession: { ...initialContributorSession },
  relays: [...defaultRelays],
  broadcastSource: 'camera',

  startupPhase: 'validating',
  user,
  watermarkDraft: watermarkDraftOf(user),
  networkHealth: {
    online: typeof navigator === 'undefined' ? false : navigator.onLine,
    checkedAt: 0,
    latencyMs: null,
    source: 'browser',
  },
});
