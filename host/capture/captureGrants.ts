import type { CaptureRequest } from '../../bridge/devices/desktop';
import type { DesktopSource } from '../../shell/index';

type CaptureGrant = CaptureRequest & { source: DesktopSource; expiresAt: number };

const GRANT_LIFETIME_MS = 20_000;

/** The operator's choice allows one capture of that source within a short time. There is never more than one grant. */
export const createCaptureGrantStore = (now: () => number = Date.now) => {
  let grant: CaptureGrant | undefined;
  const pending = () => grant !== undefined && now() <= grant.expiresAt;
  const clear = () => {
    const existed = grant !== undefined;
    grant = undefined;
    return existed;
  };
  return {
    prepare: ({ ttlMs = GRANT_LIFETIME_MS, ...given }: CaptureRequest & { source: DesktopSource; ttlMs?: number }) => {
      grant = { ...given, expiresAt: now() + ttlMs };
    },
    consume: (): CaptureGrant | undefined => {
      const valid = pending() ? grant : undefined;
      clear();
      return valid;
    },
    clear,
    describe: (): CaptureRequest | undefined =>
      grant && { sourceId: grant.sourceId, requestId: grant.requestId, generation: grant.generation },
  };
};
export type CaptureGrantStore = ReturnType<typeof createCaptureGrantStore>;

type Route = { kind: 'prepared-video'; grant: CaptureGrant } | { kind: 'deny'; reason: string } | { kind: 'loopback' };

/**
 * The host never guesses a source. A request with sound is not for the chosen picture, so it does not use up the grant.
 */
export const routeDisplayMediaRequest = (request: { audioRequested?: boolean }, store: CaptureGrantStore): Route => {
  if (request.audioRequested) return { kind: 'loopback' };
  const grant = store.consume();
  if (grant) return { kind: 'prepared-video', grant };
  return { kind: 'deny', reason: 'video request without a prepared source grant' };
};
