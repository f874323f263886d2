import { useStudio } from '../../runtime';

export type Probe =
  | { phase: 'idle' | 'testing' }
  | { phase: 'success'; secure: boolean; latencyMs: number }
  | { phase: 'error'; message: string };

const HEADINGS = {
  success: 'Server reachable',
  testing: 'Testing server…',
  error: 'Connection failed',
  idle: 'Not tested',
};

const detailOf = (probe: Probe): string => {
  if (probe.phase === 'success')
    return `${probe.secure ? 'TLS verified' : 'TCP reachable without TLS'} · ${probe.latencyMs} ms`;
  if (probe.phase === 'error') return probe.message;
  return 'The probe checks endpoint reachability; the stream key is verified only when publishing starts.';
};

/** What a test of the server has found. */
export const ConnectionTest = ({ probe }: { probe: Probe }) => {
  const encoder = useStudio((state) => state.quality.encoder);
  return (
    <section className="hub__probe" aria-label="Connection test" aria-live="polite">
      <p className="legend">Connection test</p>
      <p data-tally={probe.phase === 'error' ? 'alert' : undefined}>{HEADINGS[probe.phase]}</p>
      <p className="note">{detailOf(probe)}</p>
      <p className="note">Codec supported: {encoder} + AAC · not probed</p>
    </section>
  );
};
