import { readStudioCapabilities } from '../../config/studioCapabilities';
import { requestContributorInvite } from '../../ui';
import { useStudioActions } from '../runtime';
import { listSourceChoices, type SourceChoice } from './sourceChoices';

/** What can be added, for the dialog and for the menu of the canvas. */
export const useSourceChoices = (): SourceChoice[] => {
  const actions = useStudioActions();
  const capabilities = readStudioCapabilities();
  return listSourceChoices({
    camera: () => actions.openSourceDialog('camera'),
    screen: () => {
      actions.closeSourceDialog();
      void actions.openScreenSourcePicker('screenShare');
    },
    'audio-source': () => actions.openSourceDialog('audio-source'),
    image: capabilities.imageImport ? () => actions.openSourceDialog('image') : undefined,
    text: actions.addAndEditText,
    guest: capabilities.remoteContributionInvites
      ? () => {
          actions.closeSourceDialog();
          requestContributorInvite();
        }
      : undefined,
  });
};
