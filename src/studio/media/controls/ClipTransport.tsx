/*
 * Picks one clip and draws its transport bar twice, inline and inside a popover behind a button.
 * The clip list comes from Preview, or from Vero when Preview has no clips, and the choice within
 * it is carried from render to render. Without a clip, just the empty container is left.
 */
import '../media.css';
import { ListVideo } from 'lucide-react';
import { useRef, useState } from 'react';
import { IconButton, usePopover } from '../../../ui';
import type { MediaSource } from '../../composition';
import { useProgram } from '../../program';
import { useStore, useStudio } from '../../runtime';
import { useStudioUiState } from '../../selection';
import { chosenClip } from './chosenClip';
import { MediaTransportBar } from './MediaTransportBar';

/** The clips on Preview. If there are none, those on Vero, which could not be paused or stopped otherwise. */
const useClips = () => {
  const onPreview = useStudio((state) => state.mediaSources);
  const onVero = useStore(useProgram().onAir, ({ composition }) => composition.mediaSources);
  const isOnlyOnVero = onPreview.length === 0;
  return { clips: isOnlyOnVero ? onVero : onPreview, isOnlyOnVero };
};

const useChosenClip = (clips: readonly MediaSource[]): MediaSource | undefined => {
  const selected = useStudioUiState((state) => state.selectedElement);
  const last = useRef<MediaSource>(undefined);
  const before = useRef(clips);
  // The previous choice and the previous list go in together, so `before` must be replaced after
  // this call. Otherwise both lists would be the same and a change between renders could not be
  // seen.
  last.current = chosenClip(clips, selected, last.current, before.current);
  before.current = clips;
  return last.current ?? clips[0];
};

/** The transport of a clip, beside TAKE. If the window is too narrow, a button opens it. */
export const ClipTransport = () => {
  const { clips, isOnlyOnVero } = useClips();
  const source = useChosenClip(clips);
  const [allClips, setAllClips] = useState(false);
  const bar = source && (
    <MediaTransportBar
      source={source}
      clips={clips}
      isOnlyOnVero={isOnlyOnVero}
      allClips={allClips}
      onAllClipsChange={setAllClips}
    />
  );
  // The popover shows the same element as the row. `allClips` is held in this component, so both
  // bars agree on it.
  const { buttonProps, popover } = usePopover('Clip controls', () => bar, 'transport-popover');
  return (
    <div className="clip-transport">
      {bar}
      {bar && <IconButton {...buttonProps} className="clip-transport__key" icon={ListVideo} label="Clip controls" />}
      {bar && popover}
    </div>
  );
};
