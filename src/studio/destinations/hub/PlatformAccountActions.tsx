/*
 * Offers the two actions on a connected account: adding another one and disconnecting this one
 * after a confirmation. Whether disconnecting is possible follows the store, which tells if
 * accounts are busy and if this account is part of a broadcast. That second condition is applied
 * to the button, the open question and the final call alike, because a broadcast can start between
 * any two of them.
 */
import { useEffect, useState } from 'react';
import type { ConnectedPlatformAccount } from '../../../../bridge/broadcast/platforms';
import { readStudioCapabilities } from '../../../config/studioCapabilities';
import { AppModal, Button } from '../../../ui';
import { useStudio } from '../../runtime';
import { useDestinations } from '../createDestinations';
import { accountHasVeroDestination } from '../records/accounts';
import { accountDisplayName } from './readableNames';

type PlatformAccountActionsProps = {
  account: ConnectedPlatformAccount;
  platformName: string;
  onAddAnother: () => void;
};

export const PlatformAccountActions = ({ account, platformName, onAddAnother }: PlatformAccountActionsProps) => {
  // Locks both buttons while accounts load or any platform is being connected, not just this one.
  const isBusy = useStudio((state) => state.platformLoading || state.platformConnectionPendingKey !== null);
  // A broadcast that is still starting counts like one on air, so the account cannot be removed
  // during the start.
  const isBroadcasting = useStudio((state) =>
    accountHasVeroDestination(state.destinations, account, state.isVero || state.isStartingVero),
  );
  const { logoutPlatformAccount } = useDestinations().actions;
  const [isAsking, setAsking] = useState(false);
  const name = accountDisplayName(account, platformName);
  // Closes an open question when a broadcast to this account begins, since its confirm button
  // would no longer do anything.
  useEffect(() => {
    if (isBroadcasting) setAsking(false);
  }, [isBroadcasting]);

  // Reached from the confirmation and, where accounts cannot be managed, straight from `ask`. The
  // question is closed first, so it disappears even when the broadcast check stops the logout.
  // Both platform and account id are passed, which leaves other accounts of the same platform out
  // of the request.
  const disconnect = () => {
    setAsking(false);
    if (!isBroadcasting) logoutPlatformAccount(account.platform, account.accountId);
  };
  // If accounts cannot be disconnected here, say so at once instead of asking for confirmation.
  const ask = () => (readStudioCapabilities().platformAccountConnection ? setAsking(true) : disconnect());

  return (
    <>
      <Button size="s" disabled={isBusy} onClick={onAddAnother}>
        Add another account
      </Button>
      <Button
        kind="quiet"
        size="s"
        aria-label={`Disconnect ${name}`}
        data-tip={isBroadcasting ? 'Stop broadcasting to this account before disconnecting it.' : undefined}
        disabled={isBusy || isBroadcasting}
        onClick={ask}
      >
        Disconnect
      </Button>
      <AppModal
        open={isAsking}
        title={`Disconnect ${platformName}?`}
        text={`Are you sure you want to disconnect ${name} from VarNelo Vero?`}
        onConfirm={disconnect}
        onCancel={() => setAsking(false)}
      />
    </>
  );
};
