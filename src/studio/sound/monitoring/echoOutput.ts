import { messageOf } from '../../../../bridge/reading';
import { type Store, type StudioState, watch } from '../../runtime';

/** The browser's name for the system's default output. */
const DEFAULT = '';

type Outputs = Pick<StudioState, 'speakers' | 'selectedSpeakerId'>;

/**
 * The output whose sound comes back through the microphones. Headphones make no echo, and removing it would only take
 * something from the operator's voice. The default then stands for silence: Studio plays on the actual device.
 */
export const echoingOutput = ({ speakers, selectedSpeakerId }: Outputs): string => {
  const output = speakers.find(({ deviceId }) => deviceId === selectedSpeakerId);
  return output && !output.isHeadphones && output.deviceId !== 'default' ? output.deviceId : DEFAULT;
};

type Given = { store: Store<StudioState>; addLog: (line: string) => void };

/**
 * Tells the browser which output its echo cancellation removes from the microphones: the last one that a running audio
 * graph has chosen. So a graph chooses it, and ends.
 */
export const createEchoOutput = ({ store, addLog }: Given) => {
  let graph: AudioContext | undefined;
  let isWanted = false;

  /** Call it after something else may have chosen an output. */
  const name = async () => {
    isWanted = true;
    if (graph) return;
    while (isWanted) {
      isWanted = false;
      graph = new AudioContext({ sinkId: { type: 'none' } });
      try {
        await graph.resume();
        await graph.setSinkId(echoingOutput(store.getState()));
      } catch (error) {
        addLog(`[audio] echo cancellation may miss the output: ${messageOf(error)}`);
      }
      await graph.close().catch(() => {});
    }
    graph = undefined;
  };

  return {
    name,
    /** Before the first click on the page, a browser may let no graph run. */
    resume: () => void graph?.resume().catch(() => {}),
    dispose: watch(store, echoingOutput, name),
  };
};
