import { type ChannelMap, MASTER_CHANNEL, type StudioAudioChannel } from '../channels';

/** The mutes as the operator wants them, for as long as a solo overrules them. */
export type MuteSnapshot = Record<string, boolean>;
export type Solo = { channels: ChannelMap; snapshot: MuteSnapshot | null };

const inputsOf = (channels: ChannelMap) => Object.entries(channels).filter(([name]) => name !== MASTER_CHANNEL);

const muteSnapshot = ({ channels, snapshot }: Solo): MuteSnapshot =>
  Object.fromEntries(inputsOf(channels).map(([name, { muted }]) => [name, snapshot?.[name] ?? muted]));

/** Keeps every entry that stays as it is, and the map itself when all do: only what has changed is drawn again. */
const withInputs = (
  channels: ChannelMap,
  decide: (name: string, channel: StudioAudioChannel) => { muted: boolean; soloed: boolean },
): ChannelMap => {
  const changed = inputsOf(channels).flatMap(([name, channel]) => {
    const { muted, soloed } = decide(name, channel);
    const isSame = muted === channel.muted && soloed === Boolean(channel.soloed);
    return isSame ? [] : [[name, { ...channel, muted, soloed }] as const];
  });
  return changed.length === 0 ? channels : { ...channels, ...Object.fromEntries(changed) };
};

const endSolo = ({ channels, snapshot }: Solo): Solo => ({
  channels: withInputs(channels, (name, { muted }) => ({ muted: snapshot?.[name] ?? muted, soloed: false })),
  snapshot: null,
});

export const applyChannelPatchWithSolo = (solo: Solo, name: string, patch: Partial<StudioAudioChannel>): Solo => {
  const { channels, snapshot } = solo;
  const channel = channels[name];
  if (!channel) return solo;
  const merged = { ...channels, [name]: { ...channel, ...patch } };
  if (name === MASTER_CHANNEL) return { channels: merged, snapshot };
  if (patch.soloed) {
    return {
      channels: withInputs(merged, (other, { muted }) => ({
        // A solo silences the others. It never puts anybody on air.
        muted: other !== name || (snapshot?.[name] ?? muted),
        soloed: other === name,
      })),
      snapshot: muteSnapshot(solo),
    };
  }
  if (!snapshot) return { channels: merged, snapshot };
  if (patch.soloed === false) return endSolo({ channels: merged, snapshot });
  return {
    channels: channel.soloed ? merged : { ...channels, [name]: { ...channel, ...patch, muted: true } },
    snapshot: { ...muteSnapshot(solo), ...(patch.muted !== undefined && { [name]: patch.muted }) },
  };
};

/** After channels came or went. The soloed channel keeps its own mute: a muted microphone must stay muted. */
export const reapplySolo = (solo: Solo): Solo => {
  if (!solo.snapshot) return solo;
  const soloed = inputsOf(solo.channels).find(([, channel]) => channel.soloed)?.[0];
  if (soloed === undefined) return endSolo(solo);
  return {
    channels: withInputs(solo.channels, (name, { muted }) => ({
      muted: name !== soloed || muted,
      soloed: name === soloed,
    })),
    snapshot: muteSnapshot(solo),
  };
};
