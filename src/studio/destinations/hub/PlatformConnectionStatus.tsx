/*
 * Shows one status bar for a browser connection, fed by the shared studio state. A pending
 * connection comes first, with a way to cancel it. Failing that, an error is shown with a button
 * that refreshes the accounts.
 */
import { TriangleAlert } from 'lucide-react';
import { Button, Icon, Spinner } from '../../../ui';
import { useAccount } from '../../account';
import { useStudio } from '../../runtime';
import { useDestinations } from '../createDestinations';
import { platformLabel } from '../platforms/catalogue';

/** Shows the progress or the error of connecting an account. Without a `platform`, it shows that of any platform. */
export const PlatformConnectionStatus = ({ platform }: { platform?: string }) => {
  const error = useStudio((state) => state.platformError);
  const isLoading = useStudio((state) => state.platformLoading);
  const pending = useStudio((state) => state.platformConnectionPendingKey);
  const { refreshAll } = useAccount().actions;
  const { cancelHubPlatformConnection } = useDestinations().actions;
  // An error during a pending connection replaces the "Opening…" text here, so Cancel stays within
  // reach. If "twitch" is pending on the "tiktok" page, the code goes on to the error check.
  if (pending && (!platform || pending === platform))
    return (
      <div className="hub__status" role="status" aria-live="polite">
        <Spinner />
        <span className="grow">{error?.message ?? `Opening ${platformLabel(pending)} in your browser…`}</span>
        <Button onClick={cancelHubPlatformConnection}>Cancel connection</Button>
      </div>
    );
  // An error that names no platform appears on each page.
  if (!error || (platform && error.platform && error.platform !== platform)) return null;
  return (
    <div className="hub__status" role="alert" aria-live="polite">
      <Icon of={TriangleAlert} />
      <span className="grow">{error.message}</span>
      <Button isBusy={isLoading} onClick={() => refreshAll()}>
        Refresh destinations
      </Button>
    </div>
  );
};
