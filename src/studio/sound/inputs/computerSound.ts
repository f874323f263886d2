import { WHOLE_COMPUTER } from '../../../../bridge/devices/processAudio';
import { askForDisplay } from '../../capture';
import { type StudioSystem, saveComputerSoundChoice } from '../../runtime';
import { COMPUTER_SOUND_CHANNEL as CHANNEL, createMixerChannelRecord } from '../channels';
import { deviceInput, type SoundInput } from '../graph/soundInputs';
import { audioInterfaceConstraints } from './audioProcessing';
import type { InputTools } from './inputTools';
import { keepTrying } from './keepTrying';
import { INPUT_STOPPED, readFailure } from './openDevice';
import type { CaptureProcessAudio } from './processAudio';

const NOT_SHARED =
  'No computer sound was shared. In a browser, choose a screen or tab and turn on its audio. On the desktop, try again while the computer plays sound.';

const NOT_IN_WEBINAR =
  'In a browser, a webinar can only use the sound of a tab. Choose a tab and turn on its audio. VarNelo Studio for desktop can use everything that the computer plays.';

const NO_LONGER_SHARED = 'The browser has stopped sharing this sound. Add Computer sound again to get it back.';

/**
 * A browser shares sound only together with a picture, so this asks for the smallest one. At a low frame rate, the first
 * picture would come so late that the browser takes the operator to the shared tab.
 */
const WITH_A_PICTURE = {
  video: { width: { ideal: 2, max: 2 }, height: { ideal: 2, max: 2 } },
  audio: { ...audioInterfaceConstraints(''), sampleRate: { ideal: 48_000 }, restrictOwnAudio: true },
  suppressLocalAudioPlayback: false,
  // A window would bring only its own sound.
  windowAudio: 'system',
};

const askBrowser = async (tools: InputTools, onEnded: () => void): Promise<SoundInput | undefined> => {
  const stream = await askForDisplay(tools.mediaDevices, tools, WITH_A_PICTURE);
  for (const picture of stream.getVideoTracks()) picture.stop();
  const [track] = stream.getAudioTracks();
  track?.addEventListener('ended', onEnded);
  return track && deviceInput(track);
};

/** Everything that the computer plays except Studio itself. Otherwise guests and the monitor would be on air twice. */
export const createComputerSound = ({
  capture,
  ...tools
}: InputTools & { capture: CaptureProcessAudio | undefined }) => {
  const { store, channels, inputs, notices, addLog } = tools;
  /** Set from the operator's start to their stop, also while the sound is starting or coming back. */
  let wish: object | undefined;
  /** The production for which the operator chose what the browser shares. */
  let sharedFor: StudioSystem | undefined;
  /** The start was in the webinar, so Studio's own production still lacks the channel. */
  let isOwed = false;
  const isWanted = (mine: object) => mine === wish && !tools.ended.aborted;
  // A page that takes over a show has the channel, but a browser shares the sound only after a press.
  if (!capture) channels.update(CHANNEL, { error: NO_LONGER_SHARED });

  const open = (mine: object) => {
    const onEnded = () => {
      if (isWanted(mine)) lose(mine);
    };
    return capture ? capture(WHOLE_COMPUTER, onEnded) : askBrowser(tools, onEnded);
  };

  /** The next start opens the sound for Studio's own production, whatever the webinar uses. */
  const keepChoice = (isWanted: boolean) => {
    if (store.getState().system === 'studio') saveComputerSoundChoice(isWanted);
  };

  const putChannel = () => {
    keepChoice(true);
    const running = { type: 'system-audio', sourceId: '', connected: true } as const;
    const known = channels.recall(CHANNEL);
    channels.put(CHANNEL, createMixerChannelRecord({ ...known, ...running, ownership: 'device-manager' }));
    tellState();
  };

  /** Updates the channel of the open production, if it has one. */
  const tellState = () => {
    if (isOwed && store.getState().system === 'studio') {
      isOwed = false;
      if (wish) return putChannel();
    }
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
    addLog('[audio] Computer sound armed and routed to the master mix.');
  };

  /** The channel stays. It still stands for all that the computer plays, so no share adds the same sound. */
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
    // A browser would ask the operator again, so it waits for them to add the sound again.
    else wish = undefined;
  };

  return {
    tellState,
    keepChoice,
    /**
     * Opens computer sound at the start, as the operator left it. While the computer is starting, there may be no sound
     * server yet. `isChosen`: Studio's own production uses it.
     */
    restoreSystemAudio: (isChosen: boolean, isTakingOver = false) => {
      // A page that takes over a show already has the channels that were on air, and must not add this one.
      const wasOnAir = isTakingOver && channels.get(CHANNEL) !== undefined;
      if (!isChosen && !wasOnAir) return;
      const mine = {};
      wish = mine;
      isOwed = isChosen && store.getState().system === 'varbinar';
      if (isTakingOver ? wasOnAir : !isOwed) putChannel();
      open(mine).then(
        (input) => input && arm(mine, input),
        () => isWanted(mine) && lose(mine),
      );
    },
    actions: {
      startSystemAudio: async (): Promise<void> => {
        const before = wish;
        if (before && channels.get(CHANNEL)?.connected) return;
        // The other production uses it already, so only the channel is missing. In a browser, the operator chooses what
        // to share with this one.
        if (before && capture) return putChannel();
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
            if (isWanted(mine)) {
              // What was shared with the other production would look like the sound of this one.
              inputs.set(CHANNEL, null);
              putChannel();
            }
            return arm(mine, input);
          }
          addLog('[audio] selected source did not include audio. Enable Share audio in the picker.');
          const isWebinar = store.getState().system === 'varbinar';
          giveUp('Computer sound is not available', isWebinar && !capture ? NOT_IN_WEBINAR : NOT_SHARED);
        } catch (error) {
          const text = readFailure(error).message || 'Studio could not record the sound of this computer.';
          addLog(`[audio] ${text}`);
          giveUp('Computer sound could not start', text);
        }
      },
      stopSystemAudio: (): void => {
        wish = undefined;
        channels.update(CHANNEL, { connected: false, error: undefined });
        inputs.set(CHANNEL, null);
        addLog('[audio] Computer sound stopped');
      },
    },
  };
};
