/**
 * Turns the state of a server test into a heading and a detail line that screen readers announce
 * when they change. The phase decides which other fields exist, so the latency can be read only
 * after a success and the message only after an error.
 */
export type Probe =
  | { phase: 'idle' | 'testing' }
  | { phase: 'success'; secure: boolean; latencyMs: number }
  | { phase: 'error'; message: string };

/**
 * Keyed by phase, so a new phase also needs a heading here.
 */
const HEADINGS = {
  success: 'Server reachable',
  testing: 'Testing server…',
  error: 'Connection failed',
  idle: 'Not tested',
};

const NO_NETWORK = 'The server cannot be reached. Check your network connection.';

/** What the operator reads instead of the system's message that contains the code. */
const REASONS = {
  ECONNREFUSED: 'No server answers at this address and port.',
  ENOTFOUND: 'There is no server with this name.',
  EAI_AGAIN: NO_NETWORK,
  ENETUNREACH: NO_NETWORK,
  EHOSTUNREACH: NO_NETWORK,
};
/**
 * Looks for a known code anywhere in the message and takes the first match in the order of
 * `REASONS`. A message containing `ECONNREFUSED` becomes the sentence about address and port; one
 * without a known code is shown unchanged.
 */
const reasonOf = (message: string): string =>
  Object.entries(REASONS).find(([code]) => message.includes(code))?.[1] ?? message;

/**
 * Idle and testing share the last text, so the limits of the test are readable before it is
 * started and while it runs.
 */
const detailOf = (probe: Probe): string => {
  if (probe.phase === 'success')
    return `${probe.secure ? 'Encrypted connection' : 'Connection without encryption'} · ${probe.latencyMs} ms`;
  if (probe.phase === 'error') return reasonOf(probe.message);
  return 'Checks only that the server answers, not your stream key. A server that accepts a single connection, such as ffplay, stops after this test.';
};

/** Shows the result of a test of the server. */
export const ConnectionTest = ({ probe }: { probe: Probe }) => (
  <section className="hub__probe" aria-label="Connection test" aria-live="polite">
    <p className="legend">Connection test</p>
    <p data-tally={probe.phase === 'error' ? 'alert' : undefined}>{HEADINGS[probe.phase]}</p>
    <p className="note">{detailOf(probe)}</p>
    <p className="note">Sent as H.264 video with AAC sound</p>
  </section>
);
