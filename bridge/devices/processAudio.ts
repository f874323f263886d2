import { type Result, shapedCall } from '../declaration';
import { text } from '../shapes';

/** The source that stands for everything that the computer plays, except the Studio itself. */
export const WHOLE_COMPUTER = 'computer';

/**
 * `address`: the socket on which the helper sends the sound, for one reader. `pid`: the program that owns the window.
 */
export type OpenedProcessAudio = Result<{ address: string; pid?: number }>;

const processAudioSource = (id: string, sourceId: string) => ({
  id: text(id, 80),
  sourceId: text(sourceId, 64),
});
const processAudioId = (id: string) => ({ id: text(id, 80) });

export const processAudio = {
  domain: 'process-audio',
  members: {
    open: shapedCall<[id: string, sourceId: string], { id: string; sourceId: string }, OpenedProcessAudio>(
      processAudioSource,
    ),
    close: shapedCall<[id: string], { id: string }, { ok: boolean }>(processAudioId),
  },
};
