/** Records of the state whose domains read and write them. */

import type { GuestRelay } from '../remote';

export type { ConnectedPlatformAccount, DestinationRecord } from '../../../bridge/platforms';
export type { StudioSession, StudioUser } from '../../features/auth/session/studioSession';

/**
 * Only the id and the label are certain to be there; code that groups or sorts by the other two
 * must allow for their absence.
 */
export type DeviceEntry = { deviceId: string; label: string; kind?: string; groupId?: string };

export type OutputQuality = {
  mode: string;
  resolution: string;
  fps: number;
  videoBitrate: number;
  audioBitrate: number;
  encoder: string;
  ingestProtocol: string;
  lowLatency: boolean;
  recordLocal: boolean;
  outputMode: string;
  orientation: 'landscape' | 'portrait';
  recordingFormat: 'mp4';
};

/** What a broadcast keeps from its beginning, through every recovery. What is chosen later counts from the next one on. */
export type VeroSetup = { quality: OutputQuality; streamTitle: string };

/**
 * `kind` decides which other fields exist: check it before reading `device` or `filePath`.
 */
export type NoticeAction =
  | { kind: 'stop-sending' }
  | { kind: 'retry-device'; device: 'camera' | 'microphone' }
  | { kind: 'reveal-snapshot' | 'reveal-recording'; filePath: string };
/** What a refused or finished request tells the operator. */
export type StudioNotice = {
  /**
   * Also the notice's identity: `createNotices` replaces and closes by title, so two messages that
   * must stand together need different ones.
   */
  title: string;
  text: string;
  /**
   * `createNotices` puts "Got it" here if the field is left out. An explicit undefined would
   * overwrite that default.
   */
  acceptText?: string;
  /**
   * A notice with a link stays a dialog even during a show, as does one whose action is
   * `stop-sending`.
   */
  link?: string;
  linkTitle?: string;
  action?: NoticeAction;
  /** It came while something went out, and asks for no decision. */
  isInCorner?: boolean;
};

/**
 * Only `id` and `type` have a known type. Other fields are unknown and must be checked before use.
 */
export type ChatItem = Record<string, unknown> & { id: string; type: string };
export type ViewCount = Record<string, { count: number }>;
export type SessionAnalytics = { peakViewers: number; chatMessagesTotal: number; viewerSamples: unknown[] };

/**
 * The first four fields are required. For the others, missing means not reported, which differs
 * from 0: `drop: 0` says that no frame was dropped.
 */
export type StreamMetrics = {
  fps: number;
  bitrateKbps: number;
  speed: string;
  time: string;
  frame?: number;
  drop?: number;
  audioBitrateKbps?: number;
  targetVideoBitrateKbps?: number;
  targetAudioBitrateKbps?: number;
  targetFps?: number;
  frameWidth?: number;
  frameHeight?: number;
  /**
   * The explicit undefined lets a writer clear the reason without removing the field.
   */
  qualityLimitationReason?: string | undefined;
  /** What the ingest has lowered. */
  effectiveQualityLimitations?: string[];
  sizeKiB?: number;
  programRenderFps?: number;
  programDrawMs?: number;
  programSourceCount?: number;
  programCanvas?: string;
  updatedAt?: number;
};

export type RecoveryBanner = {
  phase: 'degraded' | 'recovering' | 'restored';
  message: string;
  attempt?: number;
  maxAttempts?: number;
};
/** Why the recovery has given up. */
export type TerminalBroadcastFailure = {
  title: string;
  userReason: string;
  technicalReason: string;
  stage: string;
  attempts: number;
  maxAttempts: number;
  destinations: string[];
};
/**
 * `message` is the only field to rely on; `terminal` needs a check before its stage or attempts
 * are read.
 */
export type VeroFailure = { message: string; terminal?: TerminalBroadcastFailure; report?: string };
export type SilentVeroWarning = { detail: string; stage: string; source?: string; isPartial?: boolean };

export type DestinationDraft = { name: string; rtmpUrl: string; streamKey: string; accountId: string };
export type PlatformError = { message: string; platform?: string };

export type Relay = Record<string, unknown> & GuestRelay & { id: string; name: string; status: string; stage: string };

export type ContributorPhase = 'idle' | 'joining' | 'vero' | 'recovering' | 'disconnecting' | 'error';
export type ContributorSession = {
  phase: ContributorPhase;
  inviteCode: string;
  output: string;
  label: string;
  production: unknown;
  owner: unknown;
  supportedSources: string[];
  contributionId: string;
  tallyState: string;
  /**
   * Null must be handled before computing a duration, since arithmetic would treat it as 0.
   */
  startedAt: number | null;
  retryAttempt: number;
  metrics: unknown;
  message: string;
};

export type NetworkHealth = {
  online: boolean;
  checkedAt: number;
  /**
   * `createNetworkHealth` prefers the host's number. Without one, a check that took 40 ms gives 40
   * when online and null when offline.
   */
  latencyMs: number | null;
  effectiveType?: string;
  downlink?: number;
  rtt?: number;
  source: string;
};

export type WatermarkDraft = {
  displayLogo: boolean;
  watermarkURL: string;
  localFileName: string;
  localFilePath: string;
  base64: string;
  dirty: boolean;
  saving: boolean;
};

/**
 * The two type parameters let the caller supply the composition and layout types, so this module
 * need not import them.
 */
export type Scene<Composition, Layouts> = {
  id: string;
  name: string;
  composition: Composition;
  /** A duplicate has the same layers elsewhere, so each scene remembers its other orientation itself. */
  aspectLayouts?: Layouts;
  createdAt: number;
  updatedAt: number;
  durationSec?: number;
};
