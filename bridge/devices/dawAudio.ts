import { call, heardAs, type Result, shapedCall } from '../declaration';
import { list, text } from '../shapes';

/** One plug-in in a DAW, on a track or on the master. */
export type DawInstance = {
  id: string;
  /** The name of the DAW. Like the name of the track, it is empty when the plug-in does not know it. */
  hostProcessName: string;
  trackName: string;
  /** 0 until it has played. */
  sampleRate: number;
  /** `silent`: it reports that it plays, but no audible sound arrives. */
  state: 'playing' | 'stopped' | 'silent';
};

export const dawAudio = {
  domain: 'daw-audio',
  members: {
    listInstances: call<undefined, Result<{ instances: DawInstance[] }>>('daw-audio:list'),
    /** `address`: the socket that delivers the sound, for one reader. */
    connect: shapedCall<[instanceId: string], { instanceId: string }, Result<{ address: string }>>((instanceId) => ({
      instanceId: text(instanceId, 160),
    })),
    onInstances: heardAs((payload): [DawInstance[]] => [list(payload) as DawInstance[]]),
  },
};
