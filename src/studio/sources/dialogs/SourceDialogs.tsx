import { useStore } from '../../../store';
import { CameraPickerDialog } from '../../capture';
import { AddAudioSourceModal } from '../../sound';
import { useSourceDialogs } from '../createSourceDialogs';
import { ImageLibrary } from '../images/ImageLibrary';
import { TextEditor } from '../text/TextEditor';
import { useSourceChoices } from '../useSourceChoices';
import { RefreshQuestion, WebLayerLibrary, WebOverlayEditor } from '../web/WebOverlayEditor';
import { AddSourceDialog } from './AddSourceDialog';

const AddSourceMenu = ({ onClose }: { onClose: () => void }) => (
  <AddSourceDialog choices={useSourceChoices()} onClose={onClose} />
);

/** Draws the source dialog that is open. */
export const SourceDialogs = () => {
  const open = useStore(useSourceDialogs().dialog, (dialog) => dialog);
  const { closeSourceDialog } = useSourceDialogs().actions;
  switch (open?.kind) {
    case 'add':
      return <AddSourceMenu onClose={closeSourceDialog} />;
    case 'camera':
      return <CameraPickerDialog onClose={closeSourceDialog} />;
    case 'audio-source':
      return <AddAudioSourceModal onClose={closeSourceDialog} />;
    case 'image':
      return <ImageLibrary />;
    case 'text':
      return <TextEditor key={open.id} {...open} />;
    case 'web-library':
      return <WebLayerLibrary />;
    case 'web-overlay':
      return <WebOverlayEditor {...open} />;
    case 'refresh-web-overlay':
      return <RefreshQuestion id={open.id} />;
    default:
      return null;
  }
};
