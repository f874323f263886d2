import type { ProductionRecord, TallyState } from '../../../bridge/guests/production';
import type { StudioUser } from '../../features/auth/session/studioSession';
import type { UnknownRecord } from '../composition';

export type { StudioUser } from '../../features/auth/session/studioSession';

export type NoticeAction =
  | { kind: 'stop-sending' }
  | { kind: 'retry-device'; device: 'camera' | 'microphone' }
  | { kind: 'reveal-snapshot' | 'reveal-recording'; filePath: string };
/** What a refused or finished request tells the operator. */
export type StudioNotice = {
  title: string;
  text: string;
  acceptText?: string;
  link?: string;
  linkTitle?: string;
  action?: NoticeAction;
  /** Something that the operator wants to go out waits for this to be read. */
  holdsUp?: boolean;
  /** It tells of something that is finished. In the corner it closes by itself. */
  isDone?: boolean;
  /** It came while something went out, and asks for no decision. */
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
  message: string;
  /** What was on air is gone, so a restart by one press would send nothing. */
  isOver?: true;
  terminal?: TerminalBroadcastFailure;
  report?: string;
};

export type ContributorPhase =
  'idle' | 'resolving' | 'ready' | 'joining' | 'vero' | 'recovering' | 'disconnecting' | 'error';
/** What leaves for the host's production. */
export type ContributorMetrics = {
  bitrateKbps: number;
  fps: number;
  width: number;
  height: number;
  rttMs?: number;
  packetLossPct?: number;
  audioLevel?: number;
};
/** This Studio's part in somebody else's show, from the look at an invite code to the leave. */
export type ContributorSession = {
  phase: ContributorPhase;
  inviteCode: string;
  /** By which the host knows the picture. */
  label: string;
  production: ProductionRecord | null;
  owner: { name?: string } | null;
  /** Empty when the production takes everything. */
  supportedSources: readonly string[];
  /** The live of the operator's own phone gets what is taken to Vero, like any other audience. */
  isOwnPhone: boolean;
  contributionId: string;
  tallyState: TallyState;
  /** What else the host has decided, as the service tells it. */
  isWaitingAtDoor: boolean;
  isMutedByHost: boolean;
  isCameraHeld: boolean;
  /** Whether the host's show has begun. */
  isHostLive: boolean;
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
  isHostLive: false,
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

/** The Studio's own production, and the webinar beside it. */
export type StudioSystem = 'studio' | 'varbinar';

/** What every area may have to know before it does anything. */
export type RuntimeState = {
  /** Which of the two is on the canvas. */
  system: StudioSystem;
  startupPhase: 'validating' | 'ready';
  user: StudioUser | null;
  networkHealth: NetworkHealth;
  noticeModal: StudioNotice | null;
  settingsOpen: boolean;
  settingsSection: string;

  isVero: boolean;
  isStartingVero: boolean;
  recoveryBanner: RecoveryBanner | null;
  veroFailure: VeroFailure | null;
  isRecordingLocal: boolean;
  contributorSession: ContributorSession;
  /** New every two seconds, and so no part of the session, which many follow. */
  contributorMetrics: ContributorMetrics | null;
};

/**
 * The whole production of one Studio window. Every change is an update of this record; nothing owns a copy. Each area
 * adds its fields in its own `state.ts`, and reads those of the areas beneath it.
 */
export interface StudioState extends RuntimeState {}

/** What an area has in the state. */
export type StatePart<Fields extends object, Name extends keyof Fields = keyof Fields> = {
  /** In a Studio in which nothing has been made yet. */
  initial: (user: StudioUser | null) => Fields;
  /** A change of one of these is saved soon. */
  saved?: readonly Name[];
  /** Saved fields that are written otherwise than they stand in the state. */
  write?: (state: StudioState) => Partial<Fields>;
  /** What was saved may be damaged, or come from a release with other ideas. */
  restore?: (saved: UnknownRecord) => Partial<Fields>;
};
export type StateParts = readonly StatePart<Partial<StudioState>, keyof StudioState>[];

/** A Studio in which nothing has been made yet. */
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
