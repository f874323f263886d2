/*
 * Compares the microphone in use with the one that `wantedMicrophone` picks from the state, and
 * words the difference for the operator. It stays silent when the two agree or when the used one
 * is not in the list.
 */
import { wantedMicrophone } from '../../capture';
import type { StudioState } from '../../runtime';
import { MICROPHONE_CHANNEL } from '../channels';

/** Says that the Mic uses another microphone than it should, and how to change that. */
export const otherMicrophoneUsed = (state: StudioState): string | undefined => {
  const { microphones, selectedMicrophoneId, chosenMicrophone, channels } = state;
  const used = microphones.find(({ deviceId }) => deviceId === selectedMicrophoneId);
  const wanted = wantedMicrophone(state);
  // Compares objects, not ids. With no wanted device, the used one is right only if nothing was
  // chosen.
  const isRight = wanted ? wanted === used : !chosenMicrophone.deviceId;
  if (!used || isRight) return undefined;
  const name = wanted?.label || chosenMicrophone.label;
  const sentence = `“${used.label}” is used, not ${name ? `“${name}”` : 'the microphone that you have chosen'}.`;
  return wanted && !channels[MICROPHONE_CHANNEL]?.muted ? `${sentence} Mute the Mic to change.` : sentence;
};
