import type { Store, StudioState } from '../../runtime';
import { MICROPHONE_CHANNEL as MIC } from '../channels';
import type { Sound } from '../createSound';

type Actions = Pick<Sound['actions'], 'setSelectedMicrophoneId' | 'updateChannel'>;

const REFUSED = 'This microphone could not be opened. It may be in use as another source. The channel stays muted.';

/**
 * Gives why the microphone is not heard, or nothing when it is. It stays muted until it is open: one that is busy opens
 * by itself later, when nobody expects to be heard.
 */
export const replaceMicrophone = async (
  store: Pick<Store<StudioState>, 'getState'>,
  actions: Actions,
  deviceId: string,
): Promise<string> => {
  actions.updateChannel(MIC, { muted: true });
  const before = store.getState().channels[MIC]?.error;
  if (await actions.setSelectedMicrophoneId(deviceId)) {
    actions.updateChannel(MIC, { muted: false });
    return '';
  }
  const error = store.getState().channels[MIC]?.error;
  return error && error !== before ? `${error} The channel stays muted.` : REFUSED;
};
