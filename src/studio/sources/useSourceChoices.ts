import { readStudioCapabilities, type StudioCapabilities } from '../../config/studioCapabilities';
import { useCapture } from '../capture';
import { isContributing, isInAnothersShow, useDialogs, useStudio } from '../runtime';
import { useSourceDialogs } from './createSourceDialogs';
import { listSourceChoices, type SourceChoice, type SourceChoiceKey } from './sourceChoices';

/** Some desktops cannot have these at all. In a browser they are dimmed, and a note says where they are. */
const unlistedIn = ({ runtime, dawAudio, thirdPartyRtmpIngest }: StudioCapabilities): SourceChoiceKey[] =>
  runtime === 'desktop'
    ? [...(dawAudio ? [] : ['daw-audio' as const]), ...(thirdPartyRtmpIngest ? [] : ['rtmp' as const])]
    : [];

/** The kinds of source that can be added, for the dialog and the menu of the canvas. */
export const useSourceChoices = (): SourceChoice[] => {
  const { openSourceDialog, closeSourceDialog, openMediaLibrary, addAndEditText } = useSourceDialogs().actions;
  const { openScreenSourcePicker } = useCapture().actions;
  const { openDialog } = useDialogs().actions;
  const capabilities = readStudioCapabilities();
  // Only the host of a show can invite guests. With the own phone, Studio still has its own.
  const canInvite = !useStudio(isInAnothersShow) && capabilities.remoteContributionInvites;
  const canReceive = !useStudio(isContributing) && capabilities.thirdPartyRtmpIngest;
  const adders = {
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
    rtmp: canReceive ? () => openSourceDialog('rtmp') : undefined,
    web: capabilities.webOverlaySources ? () => openSourceDialog('web-library') : undefined,
  };
  return listSourceChoices(adders, unlistedIn(capabilities));
};
