import type { SignIns } from '../accounts/signIns';
import type { Plain } from '../plain/differences';
import type { ConnectedAccounts } from '../platforms/connectedAccounts';
import type { Productions } from '../productions/productions';
import type { Broadcasts } from './broadcasts';
import type { EncoderBroadcasts } from './encoderBroadcasts';
import type { EncoderInputs } from './encoderInputs';

/** The services behind the media API. Each resource takes the ones that it uses. */
export type MediaServices = {
  signIns: SignIns;
  connectedAccounts: ConnectedAccounts;
  broadcasts: Broadcasts;
  encoderInputs: EncoderInputs;
  encoderBroadcasts: EncoderBroadcasts;
  rtmpPort: number;
  rtmpHost: string | undefined;
  productions: Productions;
  plain: Plain;
};
