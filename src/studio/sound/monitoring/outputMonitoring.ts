/*
 * Moves one stream between audio outputs and reports each step as a snapshot. A choice silences
 * the old element, opens the output on a new one, and then starts playback. Both steps are
 * asynchronous, so the shared `element` also serves as a token: a call that no longer finds its
 * own element there has been overtaken, and must neither play nor report. Failures become
 * snapshots instead of rejections.
 */
import { messageOf } from '../../../../bridge/reading';

/**
 * `activeSinkId` is set in the "active" phase alone. After a failure `requestedSinkId` still names
 * the output, and `monitor.ts` reads it to tell an unplugged output from an empty choice.
 */
export type MonitoringSnapshot = {
  phase: 'off' | 'starting' | 'active' | 'unsupported' | 'error';
  requestedSinkId: string | null;
  activeSinkId: string | null;
  errorCode?: 'sink-unsupported' | 'sink-gone' | 'set-sink-failed' | 'play-failed';
  message?: string;
};

export type MonitorElement = Pick<HTMLAudioElement, 'srcObject' | 'play' | 'pause' | 'onerror'> &
  Partial<Pick<HTMLAudioElement, 'setSinkId'>>;

/**
 * One shared object, because `monitor.ts` compares snapshots by identity and skips the patch if
 * the state already holds this one.
 */
export const MONITORING_OFF: MonitoringSnapshot = { phase: 'off', requestedSinkId: null, activeSinkId: null };

const UNKNOWN = 'Unknown audio output monitoring error.';

const GONE = 'Your monitoring output is disconnected. You hear nothing until it is back or you choose another one.';

/** Plays a stream on a chosen output. If several outputs are chosen in a row, only the last is heard. */
export const createOutputMonitoringController = (
  createElement: () => MonitorElement,
  onStateChange: (snapshot: MonitoringSnapshot) => void,
) => {
  /** A new element for each choice: one that has lost its output does not find it again. */
  let element: MonitorElement | undefined;

  // Clearing `element` also cancels a pending `selectSink`, which then fails its comparison with
  // `mine`.
  const silence = () => {
    element?.pause();
    if (element) element.srcObject = null;
    element = undefined;
  };
  const fail = (sink: string, errorCode: MonitoringSnapshot['errorCode'], message: string) => {
    silence();
    const phase = errorCode === 'sink-unsupported' ? 'unsupported' : 'error';
    onStateChange({ phase, requestedSinkId: sink, activeSinkId: null, errorCode, message });
  };

  return {
    selectSink: async (sink: string, stream: MediaStream): Promise<void> => {
      silence();
      const mine = createElement();
      element = mine;
      const failed = (errorCode: MonitoringSnapshot['errorCode'], message: string) => {
        // Pausing an element can reject its pending `play()`. Without this check, that late
        // rejection would silence the newer output and report an error for the old one.
        if (element === mine) fail(sink, errorCode, message);
      };
      mine.onerror = () => failed('play-failed', 'The audio output has stopped.');
      onStateChange({ phase: 'starting', requestedSinkId: sink, activeSinkId: null });
      // For `setSinkId`, an empty string means the system's default output. That is where an
      // element plays anyway, so "default" works even without the method.
      const sinkId = sink === 'default' ? '' : sink;
      if (sinkId && !mine.setSinkId)
        return failed('sink-unsupported', 'This browser does not support selecting an audio output device.');
      try {
        await mine.setSinkId?.(sinkId);
      } catch (error) {
        return failed('set-sink-failed', `Unable to select audio output "${sink}": ${messageOf(error, UNKNOWN)}`);
      }
      // If B is chosen while A is opening, A's call stops here, before it has a stream to play.
      if (element !== mine) return;
      try {
        // The stream is attached after the output is set, so nothing is heard on the default
        // output in the meantime.
        mine.srcObject = stream;
        await mine.play();
      } catch (error) {
        return failed('play-failed', `Unable to start audio output monitoring: ${messageOf(error, UNKNOWN)}`);
      }
      if (element === mine) onStateChange({ phase: 'active', requestedSinkId: sink, activeSinkId: sink });
    },
    /** Stays silent until another output is chosen. The sound server would continue on whichever output is left. */
    loseSink: (sink: string) => fail(sink, 'sink-gone', GONE),
    disable: () => {
      silence();
      onStateChange(MONITORING_OFF);
    },
  };
};
