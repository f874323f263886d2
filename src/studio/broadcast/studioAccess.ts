/*
 * Defines the bundle of store, state machine, host and helpers that the parts of a broadcast
 * share, so that they work on the same objects.
 */
import type { VarNeloBridge } from '../../../bridge/mainWindow';
import type { Store } from '../../store';
import type { Notices, StudioState, StudioUser } from '../runtime';
import type { GoVeroMachine } from './goVeroMachine';

export type StreamHost = NonNullable<VarNeloBridge['stream']>;

/** What all parts of a broadcast need. */
export type StudioAccess = {
  store: Store<StudioState>;
  machine: GoVeroMachine;
  host: StreamHost;
  /**
   * A function and not a value, so that a long broadcast can read the current token at each
   * request.
   */
  session: () => { token: string; user: StudioUser | null };
  notices: Notices;
  addLog: (line: string) => void;
};

export const signedBy = ({ session }: Pick<StudioAccess, 'session'>) => ({ token: session().token });
