import { readStudioCapabilities } from '../../config/studioCapabilities';
import { useStudioActions } from '../runtime';
import { listSourceChoices, type SourceChoice } from './sourceChoices';

/** What can be added, for the dialog and for the menu of the canvas. */
export const useSourceChoices = (): SourceChoice[] => {
  const actions = useStudioActions();
  return listSourceChoices({
    camera: () => actions.openSourceDialog('camera'),
    screen: () => {
      actions.closeSourceDialog();
      void actions.openScreenSourcePicker('screenShare');
    },
    'audio-source': () => actions.openSourceDialog('audio-source'),
    image: readStudioCapabilities().imageImport ? () => actions.openSourceDialog('image') : undefined,
    text: actions.addAndEditText,
  });
};
