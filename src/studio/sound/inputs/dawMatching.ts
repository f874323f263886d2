import type { DawInstance } from '../../../../bridge/devices/dawAudio';
import type { ChannelMap, StudioAudioChannel } from '../channels';

/** What a channel remembers of the plug-in that feeds it. */
export type DawHint = Pick<DawInstance, 'hostProcessName' | 'trackName'> & {
  /** Valid for as long as the DAW keeps the plug-in open. */
  instanceId: string;
};

export const hintOf = ({ id, hostProcessName, trackName }: DawInstance): DawHint => ({
  instanceId: id,
  hostProcessName,
  trackName,
});

/** A saved channel may hold anything. */
export const readHint = ({ dawHint = {} }: StudioAudioChannel): DawHint => {
  const read = (name: keyof DawHint) => (typeof dawHint[name] === 'string' ? dawHint[name] : '');
  return {
    instanceId: read('instanceId'),
    hostProcessName: read('hostProcessName'),
    trackName: read('trackName'),
  };
};

type Match = { kind: 'found'; instance: DawInstance } | { kind: 'wait' } | { kind: 'ask'; suggested: string | null };

const isSame = (one: string, other: string) => one.trim().toLowerCase() === other.trim().toLowerCase();

/**
 * Finds the plug-in that feeds a channel. After a restart of the DAW, only the names can tell. A wrong guess would be
 * on air, so the operator chooses in case of doubt. `others`: the hints of the other channels.
 */
export const matchDawInstance = (
  hint: DawHint,
  instances: readonly DawInstance[],
  others: readonly DawHint[],
): Match => {
  const free = instances.filter(({ id }) => others.every(({ instanceId }) => instanceId !== id));
  const same = free.find(({ id }) => id === hint.instanceId);
  if (same) return { kind: 'found', instance: same };
  if (free.length === 0) return { kind: 'wait' };

  const hasNames = ({ hostProcessName, trackName }: Pick<DawInstance, 'hostProcessName' | 'trackName'>) =>
    hostProcessName !== '' && isSame(hostProcessName, hint.hostProcessName) && isSame(trackName, hint.trackName);
  const [exact, another] = instances.filter(hasNames);
  // A DAW loads its tracks one by one, so the first of two equal ones may belong to the other channel.
  const isAwaitedTwice = others.some(
    (other) => hasNames(other) && instances.every(({ id }) => id !== other.instanceId),
  );
  if (exact && !another && !isAwaitedTwice && free.includes(exact)) return { kind: 'found', instance: exact };
  const alike = free.filter(
    ({ hostProcessName, trackName }) =>
      (trackName !== '' && isSame(trackName, hint.trackName)) ||
      (hostProcessName !== '' && isSame(hostProcessName, hint.hostProcessName)),
  );
  return { kind: 'ask', suggested: !exact && alike.length === 1 ? (alike[0]?.id ?? null) : null };
};

export const hintsOf = (channels: ChannelMap, exceptChannel?: string): DawHint[] =>
  Object.entries(channels).flatMap(([name, channel]) =>
    channel.type === 'daw-audio' && name !== exceptChannel ? readHint(channel) : [],
  );
/** The plug-ins that the other channels have. */
export const instancesTaken = (channels: ChannelMap, exceptChannel?: string): ReadonlySet<string> =>
  new Set(hintsOf(channels, exceptChannel).map(({ instanceId }) => instanceId));

export const formatKilohertz = (rate: number): string => `${Math.round(rate / 100) / 10} kHz`;

export type DawView = {
  label: string;
  /** No sound arrives, and the operator should look into it. */
  attention: boolean;
  suggested: string | null;
};

/** Describes the state of a DAW's channel. Nothing is known before the first list. */
export const describeDawChannel = (
  name: string,
  channels: ChannelMap,
  instances: readonly DawInstance[] | undefined,
): DawView => {
  const channel = channels[name];
  const fine = (label: string): DawView => ({ label, attention: false, suggested: null });
  if (!channel || !instances) return fine('Connecting to the DAW');
  const match = matchDawInstance(readHint(channel), instances, hintsOf(channels, name));
  if (match.kind === 'ask') return { label: 'Choose the DAW to connect', attention: true, suggested: match.suggested };
  if (match.kind === 'wait') return { ...fine('DAW closed - waiting for it'), attention: true };
  if (!channel.connected) return fine('Connecting to the DAW');
  const { state, sampleRate } = match.instance;
  if (state === 'silent') return { ...fine('No audio from the DAW'), attention: true };
  return fine(state === 'stopped' ? 'DAW stopped' : `Playing · ${formatKilohertz(sampleRate)}`);
};
