import type { Notices, Store, StudioState } from '../../runtime';
import type { ChannelBook } from '../channelBook';
import type { SoundInputs } from '../graph/soundInputs';

/** What every kind of input works with. */
export type Desk = {
  store: Store<StudioState>;
  channels: ChannelBook;
  inputs: SoundInputs;
  mediaDevices: MediaDevices;
  storage: Storage;
  notices: Notices;
  addLog: (line: string) => void;
  /** What has been opened by the time that the Studio has ended is closed again. */
  ended: AbortSignal;
};
