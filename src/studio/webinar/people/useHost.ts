/*
 * Combines the state of the host's microphone channel and camera with the labels and handlers of
 * their two buttons, so a component needs no access to sound or webinar actions.
 */
import { useStudio } from '../../runtime';
import { MICROPHONE_CHANNEL, useSound } from '../../sound';
import { useWebinar } from '../createWebinar';
import { isHostCameraOn } from './hostCamera';

/** The operator's own microphone and camera, as the room hears and sees them. */
export const useHost = () => {
  // A missing channel gives `undefined`, which is not `false`, so the microphone then counts as
  // off.
  const isMicOn = useStudio(({ channels }) => channels[MICROPHONE_CHANNEL]?.muted === false);
  const isCameraOn = useStudio(isHostCameraOn);
  const { updateChannel } = useSound().actions;
  const { toggleHostCamera } = useWebinar().actions;
  return {
    isMicOn,
    isCameraOn,
    toggleCamera: toggleHostCamera,
    micLabel: isMicOn ? 'Mute your microphone' : 'Unmute your microphone',
    cameraLabel: isCameraOn ? 'Turn off your camera' : 'Turn on your camera',
    // The current state is the new mute value: a microphone that is on gets `muted: true`.
    toggleMic: () => updateChannel(MICROPHONE_CHANNEL, { muted: isMicOn }),
  };
};
