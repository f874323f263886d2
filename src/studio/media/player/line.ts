/** A picture takes this much longer than a sound to get from the clip into the program. */
const FILM_WAITS_SECONDS = 0.06;
/**
 * The operator hears a clip at once, and may sing to it. From their headphones through the microphone, their voice takes
 * this long into the program, so music waits for it. A film cannot wait so long for its sound.
 */
const MUSIC_WAITS_SECONDS = 0.22;

/**
 * Carries the sound of a clip's elements into the audio graph. `onClosed`: the graph has ended, and the elements tied
 * to it have stopped.
 */
export const openLine = (context: AudioContext, hasPicture: boolean, onClosed: () => void) => {
  const input = new GainNode(context);
  const delayed = new GainNode(context);
  const openDelay = () => {
    const delay = new DelayNode(context, { delayTime: hasPicture ? FILM_WAITS_SECONDS : MUSIC_WAITS_SECONDS });
    delay.connect(delayed);
    return delay;
  };
  let delay = openDelay();
  const toViewers = new GainNode(context);
  input.connect(toViewers).connect(delay);
  // An element that feeds nothing stops, and the picture with it. A fade would stop too, and viewers would hear the rest
  // of it later.
  const pull = new GainNode(context, { gain: 0 });
  pull.connect(context.destination);
  for (const node of [input, delayed]) node.connect(pull);
  // The graph outlives the clip, and would keep this listener.
  const ending = new AbortController();
  const { signal } = ending;
  context.addEventListener('statechange', () => context.state === 'closed' && onClosed(), { signal });

  return {
    context,
    input,
    delayed,
    /** Viewers hear nothing more until `letThrough`, not even what still waits. */
    holdBack: () => {
      toViewers.disconnect();
      delay.disconnect();
      delay = openDelay();
    },
    letThrough: () => toViewers.connect(delay),
    end: () => {
      ending.abort();
      for (const node of [input, delayed]) node.disconnect(pull);
      pull.disconnect();
    },
  };
};
export type Line = ReturnType<typeof openLine>;
