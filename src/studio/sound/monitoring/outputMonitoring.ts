export type MonitoringSnapshot = {
  phase: 'off' | 'starting' | 'active' | 'unsupported' | 'error';
  requestedSinkId: string | null;
  activeSinkId: string | null;
  errorCode?: 'sink-unsupported' | 'set-sink-failed' | 'play-failed';
  message?: string;
};

export type MonitorElement = Pick<HTMLAudioElement, 'srcObject' | 'play' | 'pause'> &
  Partial<Pick<HTMLAudioElement, 'setSinkId'>>;

const OFF: MonitoringSnapshot = { phase: 'off', requestedSinkId: null, activeSinkId: null };

const messageOf = (error: unknown): string =>
  (typeof error === 'string' ? error : Object(error).message) || 'Unknown audio output monitoring error.';

/** Plays a stream on a chosen output. Of several wishes in a row only the last is ever heard. */
export const createOutputMonitoringController = (
  element: MonitorElement,
  onStateChange: (snapshot: MonitoringSnapshot) => void,
) => {
  let generation = 0;
  let lastStart = Promise.resolve();

  const silence = () => {
    generation += 1;
    element.pause();
    element.srcObject = null;
  };

  const start = async (mine: number, sink: string, stream: MediaStream) => {
    const isStale = () => mine !== generation;
    const fail = (errorCode: MonitoringSnapshot['errorCode'], message: string) => {
      if (isStale()) return;
      silence();
      const phase = errorCode === 'sink-unsupported' ? 'unsupported' : 'error';
      onStateChange({ phase, requestedSinkId: sink, activeSinkId: null, errorCode, message });
    };
    if (isStale()) return;
    const sinkId = sink === 'default' ? '' : sink;
    if (sinkId && !element.setSinkId)
      return fail('sink-unsupported', 'This browser does not support selecting an audio output device.');
    try {
      await element.setSinkId?.(sinkId);
    } catch (error) {
      return fail('set-sink-failed', `Unable to select audio output "${sink}": ${messageOf(error)}`);
    }
    if (isStale()) return;
    try {
      element.srcObject = stream;
      await element.play();
    } catch (error) {
      return fail('play-failed', `Unable to start audio output monitoring: ${messageOf(error)}`);
    }
    if (!isStale()) onStateChange({ phase: 'active', requestedSinkId: sink, activeSinkId: sink });
  };

  return {
    selectSink: (sink: string, stream: MediaStream): Promise<void> => {
      silence();
      const mine = generation;
      onStateChange({ phase: 'starting', requestedSinkId: sink, activeSinkId: null });
      // One after the other: the browser may finish an earlier choice of output after a later one.
      lastStart = lastStart.then(() => start(mine, sink, stream));
      return lastStart;
    },
    disable: () => {
      silence();
      onStateChange(OFF);
    },
  };
};
