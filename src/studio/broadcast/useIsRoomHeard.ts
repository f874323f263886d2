import { useSyncExternalStore } from 'react';
import { useStore } from '../runtime';
import { isRoomHeard, useSound } from '../sound';

/** Whether viewers hear anything of the room, or would after GO VERO. */
export const useIsRoomHeard = (): boolean => {
  const { microphone, hearing } = useSound();
  const hasMicrophone = useSyncExternalStore(microphone.subscribe, microphone.isOpen);
  return useStore(hearing, ({ channels }) => isRoomHeard(channels, hasMicrophone));
};
