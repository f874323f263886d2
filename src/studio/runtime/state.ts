import type { ProductionRecord, TallyState } from '../../../bridge/guests/production';
import type { StudioUser } from '../../features/auth/session/studioSession';
import type { UnknownRecord } from '../composition';

export type { StudioUser } from '../../features/auth/session/studioSession';

export type NoticeAction =
  | { kind: 'stop-sending' }
  | { kind: 'stop-recording' }
  | { kind: 'retry-device'; device: 'camera' | 'microphone' }
  | { kind: 'reveal-snapshot' | 'reveal-recording'; filePath: string };
/** A message to the operator, often about a refused or finished request. */
export type StudioNotice = {
  title: string;
  text: string;
  acceptText?: string;
  link?: string;
  linkTitle?: string;
  action?: NoticeAction;
  /** The operator must read it before something can go on air. */
  holdsUp?: boolean;
  /** Reports that something is done or under way. It stands in the corner, and closes by itself. */
  isDone?: boolean;
  /** The notice names a file or a command, and is shown word for word. */
  isVerbatim?: boolean;
  /** Shown in the corner, where it neither dims the page nor takes the focus. */
  isInCorner?: boolean;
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
export type VeroFailure = {
  /** Missing if something has failed. */
  title?: string;
  message: string;
  /** The program that was on air is gone, so a restart would send nothing. */
  isOver?: true;
  terminal?: TerminalBroadcastFailure;
  report?: string;
};

export type ContributorPhase =
  'idle' | 'resolving' | 'ready' | 'joining' | 'vero' | 'recovering' | 'disconnecting' | 'error';
/** The stream that this Studio sends to the host's production. */
export type ContributorMetrics = {
  bitrateKbps: number;
  fps: number;
  width: number;
  height: number;
  rttMs?: number;
  packetLossPct?: number;
  audioLevel?: number;
};
/** This Studio as a guest in another show, from looking up an invite code until it leaves. */
export type ContributorSession = {
  phase: ContributorPhase;
  inviteCode: string;
  /** The name under which the host sees the picture. */
  label: string;
  production: ProductionRecord | null;
  owner: { name?: string } | null;
  /** Empty: the production accepts every kind. */
  supportedSources: readonly string[];
  /** The broadcast of the operator's own phone. It gets Vero, like any other audience. */
  isOwnPhone: boolean;
  contributionId: string;
  tallyState: TallyState;
  /** Decisions of the host, as the service reports them. */
  isWaitingAtDoor: boolean;
  isMutedByHost: boolean;
  isCameraHeld: boolean;
  isHostLive?: boolean;
  retryAttempt: number;
  message: string;
};
export const noContribution: ContributorSession = {
  phase: 'idle',
  inviteCode: '',
  label: 'Studio Vero',
  production: null,
  owner: null,
  supportedSources: [],
  isOwnPhone: false,
  contributionId: '',
  tallyState: 'idle',
  isWaitingAtDoor: false,
  isMutedByHost: false,
  isCameraHeld: false,
  retryAttempt: 0,
  message: '',
};

export type NetworkHealth = {
  online: boolean;
  checkedAt: number;
  latencyMs: number | null;
  effectiveType?: string;
  downlink?: number;
  rtt?: number;
  source: string;
};

/** "studio": the Studio's own production. "varbinar": the webinar. */
export type StudioSystem = 'studio' | 'varbinar';

/** The part of the state that every area may need. */
export type RuntimeState = {
  /** The production that is on the canvas. */
  system: StudioSystem;
  startupPhase: 'validating' | 'ready';
  user: StudioUser | null;
  networkHealth: NetworkHealth;
  /** The newest notice. `openNotices` also gives those below it. */
  noticeModal: StudioNotice | null;
  noticesBelow: readonly StudioNotice[];
  /** The matters whose notices the operator has closed while they are still true, by the kind of notice. */
  closedMatters: Readonly<Record<string, readonly string[]>>;
  settingsOpen: boolean;
  settingsSection: string;

  isVero: boolean;
  isStartingVero: boolean;
  recoveryBanner: RecoveryBanner | null;
  veroFailure: VeroFailure | null;
  isRecordingLocal: boolean;
  contributorSession: ContributorSession;
  /** Changes every two seconds. Kept apart from the session, which many components follow. */
  contributorMetrics: ContributorMetrics | null;
};

/**
 * The whole production of one Studio window. Every change is an update of this record, and nothing keeps a copy. Each
 * area adds its fields in its own `state.ts`, and reads those of the areas beneath it.
 */
export interface StudioState extends RuntimeState {}

/** The part of the state that an area adds. */
export type StatePart<Fields extends object, Name extends keyof Fields = keyof Fields> = {
  /** The values in a new Studio. */
  initial: (user: StudioUser | null) => Fields;
  /** The fields that are saved. A change of one of them is saved soon. */
  saved?: readonly Name[];
  /** Saved fields whose stored form differs from that in the state. */
  write?: (state: StudioState) => Partial<Fields>;
  /** Reads what was saved, which may be damaged or come from another release. */
  restore?: (saved: UnknownRecord) => Partial<Fields>;
};
export type StateParts = readonly StatePart<Partial<StudioState>, keyof StudioState>[];

/** The state of a new Studio. */
export const initialState = (parts: StateParts, user: StudioUser | null): StudioState =>
  Object.assign({}, ...parts.map(({ initial }) => initial(user)));

export const runtimePart: StatePart<RuntimeState, 'system'> = {
  initial: (user) => ({
    system: 'studio',
    startupPhase: 'validating',
    user,
    networkHealth: {
      online: typeof navigator === 'undefined' ? false : navigator.onLine,
      checkedAt: 0,
      latencyMs: null,
      source: 'browser',
    },
    noticeModal: null,
    noticesBelow: [],
    closedMatters: {},
    settingsOpen: false,
    settingsSection: 'stream',

    isVero: false,
    isStartingVero: false,
    recoveryBanner: null,
    veroFailure: null,
    isRecordingLocal: false,
    contributorSession: noContribution,
    contributorMetrics: null,
  }),
  saved: ['system'],
};
