import { WHOLE_COMPUTER } from '../../../../bridge/processAudio';
import { saveComputerSoundChoice } from '../../runtime';
import { COMPUTER_SOUND_CHANNEL as CHANNEL, createMixerChannelRecord } from '../channels';
import { deviceInput, type SoundInput } from '../graph/soundInputs';
import { audioInterfaceConstraints } from './audioProcessing';
import type { Desk } from './desk';
import { readFailure } from './openDevice';
import type { CaptureProcessAudio } from './processAudio';

const NOT_SHARED = {
  title: 'Desktop audio is not available',
  text: 'No computer-audio track was returned. On Web, choose a screen or tab and enable audio sharing. On Desktop, retry once the selected output device is playing sound.',
};

/** A browser gives sound only together with a picture, so the smallest is asked for. */
const WITH_A_PICTURE = {
  video: { width: { ideal: 2, max: 2 }, height: { ideal: 2, max: 2 }, frameRate: { ideal: 1, max: 1 } },
  audio: { ...audioInterfaceConstraints(''), sampleRate: { ideal: 48_000 }, restrictOwnAudio: true },
  systemAudio: 'include',
  suppressLocalAudioPlayback: false,
  selfBrowserSurface: 'exclude',
};

const askBrowser = async (mediaDevices: MediaDevices, onEnded: () => void): Promise<SoundInput | undefined> => {
  const stream = await mediaDevices.getDisplayMedia(WITH_A_PICTURE);
  for (const picture of stream.getVideoTracks()) picture.stop();
  const [track] = stream.getAudioTracks();
  track?.addEventListener('ended', onEnded);
  return track && deviceInput(track);
};

/** Everything that the computer plays except the Studio itself, or guests and the monitor would be on air twice. */
export const createComputerSound = ({ capture, ...desk }: Desk & { capture: CaptureProcessAudio | undefined }) => {
  const { channels, inputs, notices, addLog } = desk;
  let starting: object | undefined;

  const release = (error?: string) => {
    channels.update(CHANNEL, { connected: false, error });
    inputs.set(CHANNEL, null);
  };
  const onEnded = () => release('The capture of the computer’s sound has ended.');

  return {
    startSystemAudio: async (): Promise<void> => {
      if (starting || inputs.get(CHANNEL)) return;
      const start = {};
      starting = start;
      try {
        const input = await (capture ? capture(WHOLE_COMPUTER, onEnded) : askBrowser(desk.mediaDevices, onEnded));
        if (starting !== start || desk.ended.aborted) return input?.stop();
        if (!input) {
          addLog('[audio] selected source did not include audio. Enable Share audio in the picker.');
          return notices.showNoticeModal(NOT_SHARED);
        }
        const running = { type: 'system-audio', sourceId: input.id, connected: true, error: undefined } as const;
        channels.put(
          CHANNEL,
          createMixerChannelRecord({ ...channels.get(CHANNEL), ...running, ownership: 'device-manager' }),
        );
        inputs.set(CHANNEL, input);
        saveComputerSoundChoice(true);
        addLog('[audio] Computer sound armed and routed to the master mix.');
      } catch (error) {
        const text = readFailure(error).message || 'Failed to capture desktop audio';
        addLog(`[audio] ${text}`);
        notices.showNoticeModal({ title: 'Desktop audio could not start', text });
      } finally {
        if (starting === start) starting = undefined;
      }
    },
    stopSystemAudio: (): void => {
      starting = undefined;
      release();
      saveComputerSoundChoice(false);
      addLog('[audio] Computer sound stopped');
    },
  };
};
