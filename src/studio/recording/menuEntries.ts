import { Camera, CircleDot, Clapperboard, History } from 'lucide-react';
import { readStudioCapabilities } from '../../config/studioCapabilities';
import type { MenuEntry } from '../../ui';
import { useStudio, useStudioActions } from '../runtime';

/** For the scene menu: what is saved at once, then the two surfaces. */
export const useRecordingMenuEntries = (): MenuEntry[] => {
  // The best moment of a show is often its last one.
  const hasReplay = useStudio((state) => state.isVero || state.replayAvailable);
  const { saveReplayClip, captureSnapshot, openRecordingSurface: open } = useStudioActions();
  const { localRecording, replayClipExport, snapshotExport } = readStudioCapabilities();
  const groups: (MenuEntry | false)[][] = [
    [
      replayClipExport && {
        label: 'Save replay clip',
        icon: History,
        isDisabled: !hasReplay,
        onSelect: saveReplayClip,
      },
      snapshotExport && { label: 'Save snapshot', icon: Camera, onSelect: captureSnapshot },
    ],
    [
      localRecording && { label: 'Recording', icon: CircleDot, onSelect: () => open('extended-recording') },
      replayClipExport && { label: 'Clips', icon: Clapperboard, onSelect: () => open('extended-clips') },
    ],
  ];
  return groups
    .map((group) => group.filter((entry) => entry !== false))
    .flatMap((group) => (group.length > 0 ? ['line' as const, ...group] : []));
};
