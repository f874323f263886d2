/*
 * Joins the channels and the listed DAWs into one description, worked out anew at each render, so
 * a change in either store updates it.
 */
import { useStore } from '../../../store';
import { useStudio } from '../../runtime';
import { useSound } from '../createSound';
import { type DawView, describeDawChannel } from '../inputs/dawMatching';

/** The state of the DAW that feeds a channel. */
export const useDawChannel = (name: string): DawView => {
  const channels = useStudio((state) => state.channels);
  const instances = useStore(useSound().dawInstances, (listed) => listed);
  return describeDawChannel(name, channels, instances);
};
