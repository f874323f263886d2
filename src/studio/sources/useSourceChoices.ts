import { readStudioCapabilities } from '../../config/studioCapabilities';
import { useCapture } from '../capture';
import { isContributing, useDialogs, useStudio } from '../runtime';
import { useSourceDialogs } from './createSourceDialogs';
import { listSourceChoices, type SourceChoice } from './sourceChoices';

/** The kinds of source that can be added, for the dialog and the menu of the canvas. */
export const useSourceChoices = (): SourceChoice[] => {
  const { openSourceDialog, closeSourceDialog, openMediaLibrary, addAndEditText } = useSourceDialogs().actions;
  const { openScreenSourcePicker } = useCapture().actions;
  const { openDialog } = useDialogs().actions;
  const capabilities = readStudioCapabilities();
  // Only the host of a show can invite guests or receive an encoder.
  const isHost = !useStudio(isContributing);
  const canInvite = isHost && capabilities.remoteContributionInvites;
  return listSourceChoices({
    camera: () => openSourceDialog('camera'),
    screen: () => {
      closeSourceDialog();
      void openScreenSourcePicker('screenShare');
    },
    'audio-source': () => openSourceDialog('audio-source'),
    video: capabilities.mediaFileSources ? () => openMediaLibrary('video') : undefined,
    audio: capabilities.mediaFileSources ? () => openMediaLibrary('audio') : undefined,
    'daw-audio': capabilities.dawAudio ? () => openSourceDialog('daw-audio') : undefined,
    image: capabilities.imageImport ? () => openSourceDialog('image') : undefined,
    text: addAndEditText,
    guest: canInvite
      ? () => {
          closeSourceDialog();
          openDialog('invite');
        }
      : undefined,
    rtmp: isHost && capabilities.thirdPartyRtmpIngest ? () => openSourceDialog('rtmp') : undefined,
    web: capabilities.webOverlaySources ? () => openSourceDialog('web-library') : undefined,
  });
};
