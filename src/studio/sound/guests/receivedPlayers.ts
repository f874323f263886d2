const TRIES_AGAIN_AFTER_MS = 500;

/**
 * The browser keeps a received track silent in the mix unless an element plays it, too. When the output device fails,
 * e.g. because the sound server restarts, all these elements fail. None finds the new output while another still holds
 * the old one. A player that has started may have chosen another output for the echo cancellation.
 */
export const createReceivedPlayers = (started: () => void, createElement = () => new Audio()) => {
  const players = new Map<MediaStreamTrack, HTMLAudioElement>();
  let waiting: ReturnType<typeof setTimeout> | undefined;

  const letGo = (player: HTMLAudioElement | undefined) =>
    player && Object.assign(player, { onerror: null, srcObject: null });
  const open = (track: MediaStreamTrack) => {
    const player = Object.assign(createElement(), { muted: true, srcObject: new MediaStream([track]) });
    player.onerror = playAllAnew;
    players.set(track, player);
    player.play().then(started, () => {});
  };
  const letGoAll = () => {
    for (const player of players.values()) letGo(player);
  };
  const playAllAnew = () => {
    letGoAll();
    clearTimeout(waiting);
    waiting = setTimeout(() => {
      // Somebody may have joined meanwhile.
      letGoAll();
      for (const track of players.keys()) open(track);
    }, TRIES_AGAIN_AFTER_MS);
  };

  return {
    /** Returns a function that ends it. */
    play: (track: MediaStreamTrack) => {
      open(track);
      return () => {
        letGo(players.get(track));
        players.delete(track);
      };
    },
  };
};
