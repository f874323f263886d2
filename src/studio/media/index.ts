export { newMediaId } from './clips/clipRecords';
export { mediaVisibilityMode } from './clips/clipUses';
export { ClipTransport } from './controls/ClipTransport';
export { LoopKey } from './controls/LoopKey';
export { useIsPlaying } from './controls/MediaTransportBar';
export { createMedia, type Media, useMedia } from './createMedia';
export { MediaLibraryDialog } from './dialogs/MediaLibraryDialog';
export { type MediaDraft, MediaSourceDialog } from './dialogs/MediaSourceDialog';
export { formatMediaClock, mediaPlaybackRange } from './transport/playback';
