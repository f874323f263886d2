import { call, heardAs, type Result, shapedCall } from '../declaration';
import { list, text } from '../shapes';

/** One plug-in in a DAW, on a track or on the master. */
export type DawInstance = {
  id: string;
  /** The program. Empty when the plug-in does not know it, like the name of its track. */
  hostProcessName: string;
  trackName: string;
  /** 0 before it has played. */
  sampleRate: number;
  /** `silent`: it says that it plays, and nothing comes that could be heard. */
  state: 'playing' | 'stopped' | 'silent';
};

export const dawAudio = {
  domain: 'daw-audio',
  members: {
    listInstances: call<undefined, Result<{ instances: DawInstance[] }>>('daw-audio:list'),
    /** `address`: the socket, for one reader, on which the sound comes. */
    connect: shapedCall<[instanceId: string], { instanceId: string }, Result<{ address: string }>>((instanceId) => ({
      instanceId: text(instanceId, 160),
    })),
    onInstances: heardAs((payload): [DawInstance[]] => [list(payload) as DawInstance[]]),
  },
};
