import { WHOLE_COMPUTER } from '../../../../bridge/devices/processAudio';
import { askForDisplay } from '../../capture';
import { type StudioSystem, saveComputerSoundChoice } from '../../runtime';
import { COMPUTER_SOUND_CHANNEL as CHANNEL, createMixerChannelRecord } from '../channels';
import { deviceInput, type SoundInput } from '../graph/soundInputs';
import { audioInterfaceConstraints } from './audioProcessing';
import type { Desk } from './desk';
import { keepTrying } from './keepTrying';
import { INPUT_STOPPED, readFailure } from './openDevice';
import type { CaptureProcessAudio } from './processAudio';

const NOT_SHARED =
  'No computer-audio track was returned. On Web, choose a screen or tab and enable audio sharing. On Desktop, retry once the selected output device is playing sound.';

const NOT_IN_WEBINAR =
  'In a browser, a webinar can only use the sound of a tab. Choose a tab and turn on its audio. The desktop Studio takes all that the computer plays.';

const NO_LONGER_SHARED = 'The browser has stopped sharing this sound. Add Computer sound again to get it back.';

/** A browser gives sound only together with a picture, so the smallest is asked for. */
const WITH_A_PICTURE = {
  video: { width: { ideal: 2, max: 2 }, height: { ideal: 2, max: 2 }, frameRate: { ideal: 1, max: 1 } },
  audio: { ...audioInterfaceConstraints(''), sampleRate: { ideal: 48_000 }, restrictOwnAudio: true },
  suppressLocalAudioPlayback: false,
};

const askBrowser = async (desk: Desk, onEnded: () => void): Promise<SoundInput | undefined> => {
  const stream = await askForDisplay(desk.mediaDevices, desk, WITH_A_PICTURE);
  for (const picture of stream.getVideoTracks()) picture.stop();
  const [track] = stream.getAudioTracks();
  track?.addEventListener('ended', onEnded);
  return track && deviceInput(track);
};

/** Everything that the computer plays except the Studio itself, or guests and the monitor would be on air twice. */
export const createComputerSound = ({ capture, ...desk }: Desk & { capture: CaptureProcessAudio | undefined }) => {
  const { store, channels, inputs, notices, addLog } = desk;
  /** There from the operator's start to their stop, while it starts, runs and comes back. */
  let wish: object | undefined;
  /** What a browser shares was chosen for one production. */
  let sharedFor: StudioSystem | undefined;
  const isWanted = (mine: object) => mine === wish && !desk.ended.aborted;

  const open = (mine: object) => {
    const onEnded = () => {
      if (isWanted(mine)) lose(mine);
    };
    return capture ? capture(WHOLE_COMPUTER, onEnded) : askBrowser(desk, onEnded);
  };

  const putOnDesk = () => {
    const running = { type: 'system-audio', sourceId: '', connected: true } as const;
    const known = channels.recall(CHANNEL);
    channels.put(CHANNEL, createMixerChannelRecord({ ...known, ...running, ownership: 'device-manager' }));
    tellState();
  };

  /** To the channel that is on the desk now, if the production there has one. */
  const tellState = () => {
    if (!channels.get(CHANNEL)?.connected) return;
    if (!capture && inputs.get(CHANNEL) && sharedFor !== store.getState().system) {
      wish = undefined;
      inputs.set(CHANNEL, null);
    }
    const input = inputs.get(CHANNEL);
    const lost = capture ? INPUT_STOPPED : NO_LONGER_SHARED;
    channels.update(CHANNEL, input ? { sourceId: input.id, error: undefined } : { error: lost });
  };

  const arm = (mine: object, input: SoundInput) => {
    if (!isWanted(mine)) return input.stop();
    sharedFor = store.getState().system;
    inputs.set(CHANNEL, input);
    tellState();
    saveComputerSoundChoice(true);
    addLog('[audio] Computer sound armed and routed to the master mix.');
  };

  /** Its channel still stands for all that the computer plays, so no share brings that in by another way. */
  const lose = (mine: object) => {
    inputs.set(CHANNEL, null);
    tellState();
    addLog('[audio] Computer sound has stopped by itself.');
    const reopen = async () => {
      const input = await open(mine).catch(() => undefined);
      if (input) arm(mine, input);
      return input !== undefined;
    };
    if (capture) void keepTrying(reopen, () => isWanted(mine));
    // A browser has to ask the operator again, who therefore starts it anew.
    else wish = undefined;
  };

  return {
    tellState,
    /** As the operator has left it. A computer that is still starting may have no sound server yet. */
    restoreSystemAudio: () => {
      const mine = {};
      wish = mine;
      // A page that takes over a webinar may find it without this channel.
      if (store.getState().system !== 'varbinar') putOnDesk();
      open(mine).then(
        (input) => input && arm(mine, input),
        () => isWanted(mine) && lose(mine),
      );
    },
    actions: {
      startSystemAudio: async (): Promise<void> => {
        const before = wish;
        if (before && channels.get(CHANNEL)?.connected) return;
        // The other production has it already. A browser's operator chooses what this one shares.
        if (before && capture) return putOnDesk();
        const mine = {};
        wish = mine;
        const giveUp = (title: string, text: string) => {
          if (!isWanted(mine)) return;
          wish = before;
          channels.update(CHANNEL, { connected: false, error: text });
          notices.showNoticeModal({ title, text });
        };
        try {
          const input = await open(mine);
          if (input) {
            if (isWanted(mine)) putOnDesk();
            return arm(mine, input);
          }
          addLog('[audio] selected source did not include audio. Enable Share audio in the picker.');
          const isWebinar = store.getState().system === 'varbinar';
          giveUp('Desktop audio is not available', isWebinar && !capture ? NOT_IN_WEBINAR : NOT_SHARED);
        } catch (error) {
          const text = readFailure(error).message || 'Failed to capture desktop audio';
          addLog(`[audio] ${text}`);
          giveUp('Desktop audio could not start', text);
        }
      },
      stopSystemAudio: (): void => {
        wish = undefined;
        channels.update(CHANNEL, { connected: false, error: undefined });
        inputs.set(CHANNEL, null);
        saveComputerSoundChoice(false);
        addLog('[audio] Computer sound stopped');
      },
    },
  };
};
