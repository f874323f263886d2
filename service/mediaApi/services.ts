import type { SignIns } from '../accounts/signIns';
import type { ConnectedAccounts } from '../platforms/connectedAccounts';
import type { Productions } from '../productions/productions';
import type { Broadcasts } from './broadcasts';
import type { EncoderBroadcasts } from './encoderBroadcasts';
import type { EncoderInputs } from './encoderInputs';

/** What the resources of the media API work with. Each takes what it uses. */
export type MediaServices = {
  signIns: SignIns;
  connectedAccounts: ConnectedAccounts;
  broadcasts: Broadcasts;
  encoderInputs: EncoderInputs;
  encoderBroadcasts: EncoderBroadcasts;
  rtmpPort: number;
  productions: Productions;
};
