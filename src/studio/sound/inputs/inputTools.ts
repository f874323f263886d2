import type { Notices, Store, StudioState } from '../../runtime';
import type { ChannelBook } from '../channelBook';
import type { SoundInputs } from '../graph/soundInputs';

/** What every kind of input works with. */
export type InputTools = {
  store: Store<StudioState>;
  channels: ChannelBook;
  inputs: SoundInputs;
  mediaDevices: MediaDevices;
  storage: Storage;
  notices: Notices;
  addLog: (line: string) => void;
  /** Aborted when Studio ends. An input that opens afterwards is closed at once. */
  ended: AbortSignal;
};
