import type { MediaSource } from '../../composition';

/**
 * The clip to which the keys beside TAKE belong: the selected one, else the one that was selected last. With another
 * file it may have got another id, but it keeps its name.
 */
export const chosenClip = (
  clips: readonly MediaSource[],
  selected: string | null,
  last: MediaSource | undefined,
): MediaSource | undefined =>
  clips.find(({ id }) => `media:${id}` === selected) ??
  clips.find(({ id }) => id === last?.id) ??
  clips.find(({ name }) => name === last?.name);
