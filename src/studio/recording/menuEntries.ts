import { Camera, History } from 'lucide-react';
import { readStudioCapabilities } from '../../config/studioCapabilities';
import type { MenuEntry } from '../../ui';
import { useStudio } from '../runtime';
import { useRecording } from './createRecording';

/** The entries of the scene menu that save a clip or a snapshot. */
export const useRecordingMenuEntries = (): MenuEntry[] => {
  // After the broadcast, its last seconds can still be saved.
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
