/*
 * Declares the calls that list, connect and disconnect DAW instances, and two events whose
 * payloads are normalised before listeners get them.
 */
import { heardAs, openCall, shapedCall } from './declaration';
import { text } from './shapes';

/**
 * An exit code of 0 stays 0; a missing payload or a code such as "1" gives null.
 */
const exitCode = (payload: unknown): number | null => {
  const code = (payload as { code?: unknown } | null)?.code;
  return typeof code === 'number' ? code : null;
};

const dawInstance = (instanceId: string) => ({ instanceId: text(instanceId, 160) });

export const dawAudio = {
  domain: 'daw-audio',
  members: {
    available: openCall(),
    listInstances: openCall('daw-audio:list'),
    connect: shapedCall(dawInstance),
    disconnect: shapedCall(dawInstance),
    onInstances: heardAs((payload): [unknown[]] => [Array.isArray(payload) ? payload : []]),
    onHostGone: heardAs((payload): [{ code: number | null }] => [{ code: exitCode(payload) }]),
  },
};
