/** A picture takes this much longer than a sound to get from the clip into the program. */
const SOUND_WAITS_SECONDS = 0.06;

/**
 * Carries the sound of a clip's elements into the audio graph. `onClosed`: the graph has ended, and the elements tied
 * to it have stopped.
 */
export const openLine = (context: AudioContext, onClosed: () => void) => {
  const input = new DelayNode(context, { delayTime: SOUND_WAITS_SECONDS });
  // An element that feeds nothing stops, and the picture with it.
  const pull = new GainNode(context, { gain: 0 });
  input.connect(pull).connect(context.destination);
  // The graph outlives the clip, and would keep this listener.
  const ending = new AbortController();
  const { signal } = ending;
  context.addEventListener('statechange', () => context.state === 'closed' && onClosed(), { signal });

  return {
    context,
    input,
    end: () => {
      ending.abort();
      input.disconnect(pull);
      pull.disconnect();
    },
  };
};
export type Line = ReturnType<typeof openLine>;
