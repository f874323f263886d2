import { Camera, History } from 'lucide-react';
import { readStudioCapabilities } from '../../config/studioCapabilities';
import type { MenuEntry } from '../../ui';
import { useStudio } from '../runtime';
import { useRecording } from './createRecording';

/** For the scene menu: what is saved at once. */
export const useRecordingMenuEntries = (): MenuEntry[] => {
  // The best moment of a show is often its last one.
  const hasReplay = useStudio((state) => state.isVero || state.replayAvailable);
  const { saveReplayClip, captureSnapshot } = useRecording().actions;
  const { replayClipExport, snapshotExport } = readStudioCapabilities();
  const entries = [
    replayClipExport && {
      label: 'Save replay clip',
      icon: History,
      isDisabled: !hasReplay,
      onSelect: saveReplayClip,
    },
    snapshotExport && { label: 'Save snapshot', icon: Camera, onSelect: captureSnapshot },
  ].filter((entry) => entry !== false);
  return entries.length > 0 ? ['line', ...entries] : [];
};
