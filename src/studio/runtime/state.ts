import type { PickerSource } from '../../../bridge/desktop';
import type { ProductionRecord } from '../../../bridge/production';
import type { AspectLayouts, CaptureKind, Composition } from '../composition';
import type { RemoteInvite } from '../remote';
import type { ChannelMap, MonitoringSnapshot } from '../sound';
import type {
  ChatItem,
  ConnectedPlatformAccount,
  ContributorSession,
  DestinationDraft,
  DestinationRecord,
  DeviceEntry,
  NetworkHealth,
  OutputQuality,
  PlatformError,
  RecoveryBanner,
  Relay,
  Scene,
  SessionAnalytics,
  SilentVeroWarning,
  StreamMetrics,
  StudioNotice,
  StudioUser,
  VeroFailure,
  VeroSetup,
  ViewCount,
  WatermarkDraft,
} from './records';

type Devices = {
  devicesReady: boolean;
  cameras: DeviceEntry[];
  microphones: DeviceEntry[];
  speakers: DeviceEntry[];
  selectedCameraId: string;
  selectedMicrophoneId: string;
  selectedAudioInterfaceId: string;
  audioInterfaceUnavailable: boolean;
  deviceSetupOpen: boolean;
  selectedSpeakerId: string;
  monitoringEnabled: boolean;
  isCameraOn: boolean;
};

type Broadcast = {
  isVero: boolean;
  isStartingVero: boolean;
  isRecordingLocal: boolean;
  recordingBytes: number;
  recordingStartedAt: number | null;
  /** Recording starts with the next broadcast. */
  recordLocally: boolean;
  replayAvailable: boolean;
  veroStartedAt: number | null;
  veroStreamId: string;
  veroSource: string | null;
  remoteVeroPlaybackUrl: string;
  /** Where the running broadcast goes, also while it comes back by itself; after a failure, where it went. */
  veroDestinationIds: string[];
  veroSetup: VeroSetup | null;
  reconnectingDestinationIds: string[];
  veroDestinationUpdating: boolean;
  streamTitle: string;
  streamMetrics: StreamMetrics;
  veroFailure: VeroFailure | null;
  recoveryBanner: RecoveryBanner | null;
  /** For how long a page that died on air has left the audience alone, until the operator has read it. */
  veroGapSeconds: number | null;
  silentVeroWarning: SilentVeroWarning | null;
  placeholderApproval: { generation: number } | null;
};

type Audience = {
  chatData: ChatItem[];
  viewCount: ViewCount;
  reactionCount: number;
  sessionAnalytics: SessionAnalytics;
  chatSocketStatus: 'idle' | 'connecting' | 'connected' | 'error';
  chatReady: boolean;
};

/** The canvas that is being edited: a composition, and what belongs to editing it. */
type Canvas = Composition & {
  /** Of the scene on the canvas. */
  aspectLayouts: AspectLayouts;
  quality: OutputQuality;
  scenes: Scene<Composition, AspectLayouts>[];
  /** Empty when the operator has deleted every scene. */
  activeScene: string;
  sourceOrder: string[];
  sourceCustomNames: Record<string, string>;
  drawingTool: 'select' | 'draw' | 'erase';
  drawingColor: string;
  drawingSize: number;
  drawingBrush: 'pen' | 'marker' | 'pencil';
  drawingRevision: number;
};

type Program = {
  programMonitorOpen: boolean;
  /** "studio" shows Preview and Vero, "single" one canvas that is on air as it is edited. */
  studioScreenMode: 'studio' | 'single';
  programTakeEpoch: number;
  programWorkerEpoch: number;
  veroSync: boolean;
  veroSyncTransition: 'cut' | 'fade';
  fadeSeconds: number;
};

type Sound = {
  channels: ChannelMap;
  /** Those whose source is away, as the operator has left them. */
  restingChannels: ChannelMap;
  outputMonitoring: MonitoringSnapshot;
  speakingWhileMutedHint: boolean;
};

type Destinations = {
  destinations: DestinationRecord[];
  destinationDraft: DestinationDraft;
  editingDestinationId: string | null;
  broadcastHubOpen: boolean;
  broadcastHubRequestedPlatform: string | null;
  selectedHubPlatform: string;
  platformConnections: Record<string, boolean>;
  platformStatuses: Record<string, string>;
  platformAvailability: Record<string, string>;
  platformAccounts: ConnectedPlatformAccount[];
  platformLoading: boolean;
  platformLoadingKey: string | null;
  platformConnectionPendingKey: string | null;
  /** A connection that the browser has completed is being finished. */
  platformConnectionFinishing?: boolean;
  platformError: PlatformError | null;
};

type Dialogs = {
  settingsOpen: boolean;
  settingsSection: string;
  sourceMenuOpen: string | null;
  addSourceMenuOpen: boolean;
  screenPickerOpen: boolean;
  screenSources: PickerSource[];
  pendingCaptureKind: CaptureKind | null;
  screenShareMode: string;
  screenShareSound: boolean;
  noticeModal: StudioNotice | null;
  obsRtmpModal: Record<string, unknown> | null;
};

type Production = {
  remoteProduction: ProductionRecord | null;
  remoteInvite: RemoteInvite | null;
  contributionJoinOpen: boolean;
  contributorSession: ContributorSession;
  relays: Relay[];
  broadcastSource: 'camera' | 'external';
};

type Session = {
  startupPhase: 'validating' | 'ready';
  user: StudioUser | null;
  watermarkDraft: WatermarkDraft;
  networkHealth: NetworkHealth;
};

/** The whole production of one Studio window. Every change is an update of this record; nothing owns a copy. */
export type StudioState = Devices &
  Broadcast &
  Audience &
  Canvas &
  Program &
  Sound &
  Destinations &
  Dialogs &
  Production &
  Session;
