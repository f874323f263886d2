import { call, event, type Namespace } from '../declaration';
import type { Signed } from '../guests/production';

/** A code, a number or a switch. Nothing that the operator has written. */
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
  /** In use, and not merely open. */
  activeSeconds: number;
  wentVero: number;
  streamIds: string[];
  joinedAsGuest: number;
  contributionIds: string[];
  /** How often each one was opened. */
  screens: Record<string, number>;
  actions: number;
};

export type UsageEvent = {
  at: string;
  name: string;
  sessionId: string;
  streamId?: string;
  /** Of the show in which this Studio was a guest. */
  contributionId?: string;
  props?: Record<string, UsageValue>;
};

export type UsageTree = { [name: string]: UsageValue | readonly string[] | UsageTree };

/** What one stream has shown, and how it went. */
export type BroadcastReport = {
  streamId: string;
  sessionId: string | null;
  studioSystem: 'varnelo' | 'varbinar';
  broadcastSource: 'camera' | 'external';
  inputType: 'camera' | 'screen' | 'rtmp' | null;
  /** Nothing while it runs. */
  endReason: string | null;
  usage: UsageTree;
};

type Accepted = { ok: boolean };

export const analytics = {
  domain: 'analytics',
  members: {
    /** A draft stays with the host, which sends it when its page can no longer report. */
    session: call<Signed & { session: UsageSession; draft: boolean }, Accepted>(),
    events: call<Signed & { events: UsageEvent[] }, Accepted>(),
    broadcast: call<Signed & { report: BroadcastReport; draft: boolean }, Accepted>(),
    /** The program ends. What the page says now still arrives. */
    onQuit: event('analytics:quit'),
  },
} as const satisfies Namespace;
