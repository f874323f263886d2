import { useProgram } from '../../program';
import { useStore } from '../../runtime';
import { isRoomClosed, useSound } from '../../sound';

/** In a closed session, people may believe that nobody sees them either. */
export const useIsRoomClosed = (): boolean => {
  const shown = useStore(useProgram().onAir, ({ composition }) => composition);
  return useStore(useSound().hearing, ({ channels }) => isRoomClosed(channels, shown));
};
