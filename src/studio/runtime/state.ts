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
export type VeroFailure = { message: string; terminal?: TerminalBroadcastFailure; report?: string };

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
  startedAt: number | null;
  retryAttempt: number;
  metrics: unknown;
  message: string;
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
    contributorSession: {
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
    },
  }),
  saved: ['system'],
};
