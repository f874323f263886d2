/** A picture needs longer from the clip to the program's track than a sound. */
const SOUND_WAITS_SECONDS = 0.06;

/** Where the sound of a clip's elements goes. `onClosed`: the graph has ended, and what was tied to it stands still. */
export const openLine = (context: AudioContext, onClosed: () => void) => {
  const input = new DelayNode(context, { delayTime: SOUND_WAITS_SECONDS });
  // An element that nobody pulls stands still, and the picture with it.
  const pull = new GainNode(context, { gain: 0 });
  input.connect(pull).connect(context.destination);
  // The graph outlives the clip, and would keep whatever listens to it.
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
