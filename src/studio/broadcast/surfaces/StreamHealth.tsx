/*
 * Shows the figures of the running encoder, the network and the Studio processes. `StreamHealth`
 * collects them from three places: the studio state, a bitrate history kept here, and a process
 * sample asked for at intervals. `StreamHealthPage` only draws what it is given. History and
 * sample live in the component, so both are gone when the page closes.
 */
import { useEffect, useState } from 'react';
import { Bars, Facts, Figures, PageSection, SurfacePage } from '../../../ui';
import type { StreamMetrics } from '../../program';
import { useStudio, useStudioStore } from '../../runtime';
import type { OutputQuality } from '../../scenes';
import { sentQuality } from '../veroFields';
import {
  encoderFacts,
  HISTORY_LENGTH,
  healthFigures,
  historyBars,
  type NetworkFigures,
  networkFacts,
  type ProcessSample,
} from './healthFigures';

const SAMPLE_EVERY_MS = 5000;

type StreamHealthPageProps = {
  metrics: StreamMetrics;
  quality: OutputQuality;
  network: NetworkFigures;
  /** In kbps, the oldest first. */
  history: readonly number[];
  sample?: ProcessSample;
};

export const StreamHealthPage = ({ metrics, quality, network, history, sample }: StreamHealthPageProps) => (
  <SurfacePage>
    <Figures figures={healthFigures(metrics, network.online)} />
    <PageSection title="Video bitrate over time">
      {history.length > 0 ? (
        <Bars label="Video bitrate over time" bars={historyBars(history)} axis={['Surface opened', 'Now']} />
      ) : (
        <p className="note">History starts with live encoder metrics.</p>
      )}
    </PageSection>
    {network.online && (
      <PageSection title="Network">
        <Facts facts={networkFacts(network)} />
      </PageSection>
    )}
    <PageSection title="Encoder">
      <Facts facts={encoderFacts(metrics, quality, sample)} />
    </PageSection>
  </SurfacePage>
);

/**
 * Returns `undefined` until the first answer, and for good where the bridge offers no sampling.
 */
const useProcessSample = (): ProcessSample | undefined => {
  const [sample, setSample] = useState<ProcessSample>();
  useEffect(() => {
    const ask = window.varnelo?.perf?.sample;
    if (!ask) return;
    // An answer may still be on its way when the page closes. The flag keeps it from setting state
    // afterwards, which clearing the timer alone could not do.
    let isOpen = true;
    const read = async () => {
      const answer = await ask().catch(() => undefined);
      // Two failures end differently. An answer with `ok: false` returns here and keeps the last
      // sample on screen, while a rejected call gives `undefined`, which passes this line and
      // clears the sample.
      if (!isOpen || answer?.ok === false) return;
      setSample(
        answer && {
          cpuPercent: answer.totalCpuPercent,
          memoryMb: answer.totalRssMb,
          gpuPercent: answer.processes.gpu.cpuPercent,
        },
      );
    };
    // The interval fires first after five seconds, so the first reading is started by hand.
    void read();
    const timer = setInterval(read, SAMPLE_EVERY_MS);
    return () => {
      isOpen = false;
      clearInterval(timer);
    };
  }, []);
  return sample;
};

/** The history begins when the page is opened. */
const useBitrateHistory = (): readonly number[] => {
  const store = useStudioStore();
  const [history, setHistory] = useState<readonly number[]>([]);
  useEffect(() => {
    // The metrics object that was handled last. The store also reports changes that have nothing
    // to do with metrics, and without this comparison each of them would add the same bitrate
    // again.
    let known: StreamMetrics | undefined;
    const note = () => {
      const { isVero, streamMetrics } = store.getState();
      if (streamMetrics === known) return;
      known = streamMetrics;
      const { bitrateKbps } = streamMetrics;
      // Zero and off-air readings are left out, so the bars count readings and not equal spans of
      // time. The negative slice keeps the newest `HISTORY_LENGTH` values and drops the oldest.
      if (isVero && bitrateKbps) setHistory((before) => [...before, bitrateKbps].slice(-HISTORY_LENGTH));
    };
    // Records the metrics that are already there, since the subscription reports later changes.
    // Returning its result lets React unsubscribe on close.
    note();
    return store.subscribe(note);
  }, [store]);
  return history;
};

export const StreamHealth = () => (
  <StreamHealthPage
    metrics={useStudio((state) => state.streamMetrics)}
    quality={useStudio(sentQuality)}
    network={useStudio((state) => state.networkHealth)}
    history={useBitrateHistory()}
    sample={useProcessSample()}
  />
);
