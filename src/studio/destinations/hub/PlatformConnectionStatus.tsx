import { TriangleAlert } from 'lucide-react';
import { Button, Icon } from '../../../ui';
import { useStudio, useStudioActions } from '../../runtime';

/** What is wrong with the accounts of one platform, or with any when none is given. */
export const PlatformConnectionStatus = ({ platform }: { platform?: string }) => {
  const error = useStudio((state) => state.platformError);
  const isLoading = useStudio((state) => state.platformLoading);
  const { refreshAll } = useStudioActions();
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
