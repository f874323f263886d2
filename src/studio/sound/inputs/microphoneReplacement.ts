import type { ChannelBook } from '../channelBook';
import { MICROPHONE_CHANNEL as MIC } from '../channels';

const REFUSED = 'This microphone could not be opened. It may be in use as another source. The channel stays muted.';

type Given = {
  channels: Pick<ChannelBook, 'get' | 'update'>;
  /** Resolves to true once it is open. */
  open: (deviceId: string) => Promise<boolean>;
};

export const createMicrophoneReplacement = ({ channels, open }: Given) => {
  /** The replacement that is unmuted once it is open. */
  let wish: string | undefined;

  return {
    /** Called when the operator mutes or unmutes the channel: that decision then holds. */
    forgetWish: (): void => {
      wish = undefined;
    },
    /**
     * Resolves to the reason why the microphone did not open, or to an empty text. The channel stays muted until then: a
     * busy one opens by itself later, when nobody expects to be heard. One that was muted before stays muted.
     */
    replaceMicrophone: async (deviceId: string): Promise<string> => {
      const before = channels.get(MIC);
      const wasMuted = before?.muted !== false;
      channels.update(MIC, { muted: true });
      wish = deviceId;
      const isOpen = await open(deviceId);
      if (wish !== deviceId) return '';
      if (isOpen) {
        channels.update(MIC, { muted: wasMuted });
        return '';
      }
      const error = channels.get(MIC)?.error;
      return error && error !== before?.error ? `${error} The channel stays muted.` : REFUSED;
    },
  };
};
