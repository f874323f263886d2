import { useStore } from '../../../store';
import { useStudioActions, useStudioRuntime } from '../../runtime';
import { useSourceChoices } from '../useSourceChoices';
import { AddSourceDialog } from './AddSourceDialog';

const AddSourceMenu = ({ onClose }: { onClose: () => void }) => (
  <AddSourceDialog choices={useSourceChoices()} onClose={onClose} />
);

/** Draws the source dialog that is open. */
export const SourceDialogs = () => {
  const open = useStore(useStudioRuntime().sourceDialog, (dialog) => dialog);
  const { closeSourceDialog } = useStudioActions();
  switch (open?.kind) {
    case 'add':
      return <AddSourceMenu onClose={closeSourceDialog} />;
    default:
      return null;
  }
};
