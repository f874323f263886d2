import type { ChannelBook } from '../channelBook';
import { MICROPHONE_CHANNEL as MIC } from '../channels';

const REFUSED = 'This microphone could not be opened. It may be in use as another source. The channel stays muted.';

type Given = {
  channels: Pick<ChannelBook, 'get' | 'update'>;
  /** True once it is open. */
  open: (deviceId: string) => Promise<boolean>;
};

export const createMicrophoneReplacement = ({ channels, open }: Given) => {
  /** Which replacement is to be heard once it is open. */
  let wish: string | undefined;

  return {
    /** The operator has muted or unmuted the channel since: that holds. */
    forgetWish: (): void => {
      wish = undefined;
    },
    /**
     * Gives why the microphone is not heard, though the operator still wants that. It stays muted until it is open: one
     * that is busy opens by itself later, when nobody expects to be heard.
     */
    replaceMicrophone: async (deviceId: string): Promise<string> => {
      channels.update(MIC, { muted: true });
      wish = deviceId;
      const before = channels.get(MIC)?.error;
      const isOpen = await open(deviceId);
      if (wish !== deviceId) return '';
      if (isOpen) {
        channels.update(MIC, { muted: false });
        return '';
      }
      const error = channels.get(MIC)?.error;
      return error && error !== before ? `${error} The channel stays muted.` : REFUSED;
    },
  };
};
