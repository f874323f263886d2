import { call, event, type Namespace } from '../declaration';
import type { Signed } from '../guests/production';

/** A code, a number or a switch; never text that the operator has written. */
export type UsageValue = string | number | boolean | null;

/** One run of the Studio for one account. */
export type UsageSession = {
  sessionId: string;
  deviceId: string;
  phase: 'start' | 'heartbeat' | 'close';
  startedAt: string | null;
  lastSeenAt: string | null;
  endedAt: string | null;
  durationSeconds: number;
  /** Time in use, not just open. */
  activeSeconds: number;
  wentVero: number;
  streamIds: string[];
  joinedAsGuest: number;
  contributionIds: string[];
  /** How often each screen was opened. */
  screens: Record<string, number>;
  actions: number;
};

export type UsageEvent = {
  at: string;
  name: string;
  sessionId: string;
  streamId?: string;
  /** The Studio's contribution, when it was a guest in somebody else's show. */
  contributionId?: string;
  props?: Record<string, UsageValue>;
};

export type UsageTree = { [name: string]: UsageValue | readonly string[] | UsageTree };

/** The content of one stream, and how it went. */
export type BroadcastReport = {
  streamId: string;
  sessionId: string | null;
  studioSystem: 'varnelo' | 'varbinar';
  broadcastSource: 'camera' | 'external';
  inputType: 'camera' | 'screen' | 'rtmp' | null;
  /** `null` while the stream runs. */
  endReason: string | null;
  usage: UsageTree;
};

type Accepted = { ok: boolean };

export const analytics = {
  domain: 'analytics',
  members: {
    /** The host keeps a draft, and sends it when the page can no longer report. */
    session: call<Signed & { session: UsageSession; draft: boolean }, Accepted>(),
    events: call<Signed & { events: UsageEvent[] }, Accepted>(),
    broadcast: call<Signed & { report: BroadcastReport; draft: boolean }, Accepted>(),
    /** The program ends. Reports that the page sends now still arrive. */
    onQuit: event('analytics:quit'),
  },
} as const satisfies Namespace;
