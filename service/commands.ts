import { openData } from './service';
import type { Settings } from './settings';

const RTMP_ADDRESS = 'rtmp://127.0.0.1:1935/live';

/** `connect EMAIL [RTMP ADDRESS]`: platform accounts for an account, so that their road can be tried. */
export const connectAccounts = ({ dataFolder }: Settings, [email = '', rtmpAddress = RTMP_ADDRESS]: string[]): void => {
  const { accounts, connectedAccounts } = openData(dataFolder);
  const account = accounts.findBy('email', email.toLowerCase());
  const isAddress = /^rtmps?:\/\/[^\s/]+/i.test(rtmpAddress);
  if (!account || !isAddress) {
    console.error(account ? `${rtmpAddress} is not an RTMP address.` : `There is no account for "${email}".`);
    process.exitCode = 1;
    return;
  }
  connectedAccounts.giveForTrying(account.id, rtmpAddress);
  console.log(`${email} now has a YouTube and a Facebook account. Their broadcasts go to ${rtmpAddress}/…`);
};
