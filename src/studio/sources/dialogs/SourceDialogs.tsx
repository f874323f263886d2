/*
 * Turns the value of the shared dialog store into the one dialog to draw, or into nothing when it
 * is null. Opening and closing happen elsewhere, through the actions of useSourceDialogs, and this
 * component follows by drawing again.
 */
import { useStore } from '../../../store';
import { CameraPickerDialog } from '../../capture';
import { AddAudioSourceModal, AddDawAudioDialog } from '../../sound';
import { useSourceDialogs } from '../createSourceDialogs';
import { SourceFilters } from '../filters/SourceFilters';
import { ImageLibrary } from '../images/ImageLibrary';
import { MediaEditor, MediaLibrary, NewMediaDialog } from '../media/MediaDialogs';
import { RtmpInput } from '../rtmp/RtmpInput';
import { TextEditor } from '../text/TextEditor';
import { useSourceChoices } from '../useSourceChoices';
import { RefreshQuestion, WebLayerLibrary, WebOverlayEditor } from '../web/WebOverlayEditor';
import { AddSourceDialog } from './AddSourceDialog';

/**
 * A component of its own, so that the hook for the choices runs only while this menu is open.
 * Hooks cannot be called inside one case of the switch below.
 */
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
    case 'daw-audio':
      return <AddDawAudioDialog {...open} onClose={closeSourceDialog} />;
    case 'rtmp':
      return <RtmpInput />;
    case 'image':
      return <ImageLibrary />;
    case 'media-library':
      return <MediaLibrary kind={open.mediaKind} />;
    case 'new-media':
      return <NewMediaDialog file={open.file} />;
    case 'media':
      // The key makes React build a new editor when the id changes, so no local state of the
      // former clip stays. This also happens when goOnWithClip gives the open clip a new id.
      return <MediaEditor key={open.id} {...open} />;
    case 'filters':
      return <SourceFilters key={open.target.id} target={open.target} />;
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
