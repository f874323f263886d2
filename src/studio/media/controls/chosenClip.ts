import type { MediaSource } from '../../composition';

/** The clip that has just been added. If some are gone, another scene was opened, or a clip has got another file. */
const addedTo = (before: readonly MediaSource[], clips: readonly MediaSource[]): MediaSource | undefined => {
  const isIn = (list: readonly MediaSource[], { id }: MediaSource) => list.some((clip) => clip.id === id);
  const isSameScene = before.length > 0 && before.every((clip) => isIn(clips, clip));
  return isSameScene ? clips.findLast((clip) => !isIn(before, clip)) : undefined;
};

/**
 * The clip to which the keys beside TAKE belong: the selected one, else the one that was added or selected last. With
 * another file it may have got another id, but it keeps its name.
 */
export const chosenClip = (
  clips: readonly MediaSource[],
  selected: string | null,
  last: MediaSource | undefined,
  before: readonly MediaSource[],
): MediaSource | undefined =>
  clips.find(({ id }) => `media:${id}` === selected) ??
  addedTo(before, clips) ??
  clips.find(({ id }) => id === last?.id) ??
  clips.find(({ name }) => name === last?.name);
