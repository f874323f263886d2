/*
 * Joins the posted runs and posts back a single message, which holds either the clip or the
 * failure's text.
 */
import { messageOf } from '../../bridge/reading';
import { joinClip, type Run } from './joinClip';

export type JoinedClip = { clip: Blob } | { failure: string };

self.onmessage = ({ data }: MessageEvent<Run[]>) =>
  joinClip(data).then(
    (clip) => postMessage({ clip } satisfies JoinedClip),
    (error) => postMessage({ failure: messageOf(error) } satisfies JoinedClip),
  );
