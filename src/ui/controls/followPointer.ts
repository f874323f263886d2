type Place = { clientX: number; clientY: number };
type Follow = {
  /** Gets the distance since the press. */
  onMove: (x: number, y: number) => void;
  onEnd: () => void;
};

/** Follows a pressed pointer until it is released, also outside the pressed element. */
export const followPointer = (press: Place, { onMove, onEnd }: Follow): void => {
  const held = new AbortController();
  const { signal } = held;
  const move = ({ clientX, clientY }: Place) => onMove(clientX - press.clientX, clientY - press.clientY);
  const end = () => {
    held.abort();
    onEnd();
  };
  window.addEventListener('pointermove', move, { signal });
  window.addEventListener('pointerup', end, { signal });
  window.addEventListener('pointercancel', end, { signal });
};
