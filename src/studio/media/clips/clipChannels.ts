import { createMixerChannelRecord, MEDIA_CHANNEL, restingChannelsOf, type Sound, type SoundInput } from '../../sound';

type Heard = { id: string; name: string; input: SoundInput };
type Given = { mixer: Sound['mixer']; addLog: (line: string) => void };

/** One channel of the mixer for each clip that has a sound, for as long as it could be heard. */
export const createClipChannels = ({ mixer: { channels, inputs, holdMix }, addLog }: Given) => {
  const open = new Set<string>();
  let isMixHeld = false;

  const remove = (channel: string) => {
    open.delete(channel);
    inputs.set(channel, null);
    channels.remove(channel);
    addLog(`[audio-source] action=removed channelType=media-audio channel="${channel}" (its source is hidden or gone)`);
  };

  const put = ({ id, name, input }: Heard) => {
    const channel = `${MEDIA_CHANNEL}${id}`;
    // The production that was just opened may not have it yet.
    if (!open.has(channel) || !channels.get(channel)) {
      const known = channels.recall(channel);
      const set = known && restingChannelsOf({ [channel]: known })[channel];
      const record = { type: 'media-audio', sourceId: channel, label: name, connected: true } as const;
      channels.put(channel, createMixerChannelRecord({ ...set, ...record, removable: false, ownership: 'external' }));
      open.add(channel);
      addLog(`[audio-source] action=added channelType=media-audio channel="${name}" source=${channel}`);
    } else if (channels.get(channel)?.label !== name) channels.update(channel, { label: name });
    if (inputs.get(channel) === input) return;
    // The browser never frees an element that was tied to a graph, nor a graph that has had one.
    if (!isMixHeld) holdMix('clips');
    isMixHeld = true;
    inputs.set(channel, input);
    addLog(
      `[audio-source] media-audio tap connected for ${channel} - its audio now reaches Master through its own channel, not through Desktop`,
    );
    addLog(`[audio-source] media-audio channel "${name}" is now metering its own stream`);
  };

  return {
    keep: (heard: readonly Heard[]) => {
      for (const clip of heard) put(clip);
      const wanted = new Set(heard.map(({ id }) => `${MEDIA_CHANNEL}${id}`));
      for (const channel of open) if (!wanted.has(channel)) remove(channel);
    },
    endSoloOf: (id: string) => channels.endSoloOf(`${MEDIA_CHANNEL}${id}`),
    /** A clip that is gone for good leaves no fader behind. */
    forget: (id: string) => channels.forget(`${MEDIA_CHANNEL}${id}`),
  };
};
