import { call } from '../declaration';

export type NetworkHealthAnswer = {
  online: boolean;
  /** `null` while offline. */
  latencyMs: number | null;
  checkedAt: number;
  source: string;
  error?: string;
};

/** `host`, `port` and `secure` are missing when the address is not valid. */
export type RtmpProbeResult =
  | { ok: true; host: string; port: number; secure: boolean; latencyMs: number }
  | { ok: false; message: string; host?: string; port?: number; secure?: boolean };

export const network = {
  domain: 'network',
  members: {
    health: call<undefined, NetworkHealthAnswer>(),
    testRtmp: call<{ serverUrl: string }, RtmpProbeResult>(),
  },
};
