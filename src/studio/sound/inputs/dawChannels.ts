/*
 * Keeps every 'daw-audio' mixer channel fed by the plug-in it belongs to, as plug-ins come and go.
 * Changes of the instance list or the channels, ended sounds and finished attempts all queue one
 * follow, which clears what is out of date, matches each channel with the list and starts the
 * missing connections. Adding a DAW therefore only writes a channel, and follow does the rest.
 * Attempts are asynchronous, so each has a token in wishes and takes effect only while that token
 * is the current one.
 */
import type { DawInstance } from '../../../../bridge/devices/dawAudio';
import type { VarNeloBridge } from '../../../../bridge/mainWindow';
import { createStore, watchFields } from '../../../store';
import { AUDIO_INTERFACE_CHANNEL, createMixerChannelRecord, freeInputName, type StudioAudioChannel } from '../channels';
import type { SoundInput } from '../graph/soundInputs';
import { describeDawChannel, hintOf, hintsOf, instancesTaken, matchDawInstance, readHint } from './dawMatching';
import type { InputTools } from './inputTools';
import { keepTrying } from './keepTrying';

const ALREADY_ADDED = {
  title: 'Already added',
  text: 'This DAW is already a source. The same DAW audio can only be added once - twice would play the music twice.',
};
const NOT_FOUND = {
  title: 'DAW not found',
  text: 'This DAW instance is no longer running. Open the DAW with VarNelo DAW Capture on its output and try again.',
};
const NOT_CONNECTED = {
  title: 'Could not connect',
  text: 'That DAW is already feeding another source, or stopped answering.',
};

/**
 * With track 'Keys' and process 'Tape.exe' this gives 'Keys (Tape)'; without a track name, 'DAW
 * Audio (Tape)'.
 */
const labelOf = ({ hostProcessName, trackName }: DawInstance): string => {
  const daw = hostProcessName.replace(/\.exe$/i, '').trim();
  if (trackName) return daw ? `${trackName} (${daw})` : trackName;
  return daw ? `DAW Audio (${daw})` : 'DAW Audio';
};

type Given = InputTools & { host: NonNullable<VarNeloBridge['dawAudio']> | undefined };

/**
 * The channels that are fed by plug-ins in DAWs. A channel waits for its DAW however long that is closed, and
 * reconnects by itself only if the plug-in is certainly the same.
 */
export const createDawChannels = ({ host, ...tools }: Given) => {
  const { store, channels, inputs, notices, addLog } = tools;
  /** `undefined` before the first list. */
  const instances = createStore<readonly DawInstance[] | undefined>(host?.listInstances ? undefined : []);
  // The plug-in that feeds each channel. An entry counts only while inputs holds the same input
  // under that name, which isHeard checks.
  const running = new Map<string, { instanceId: string; input: SoundInput }>();
  /**
   * The latest attempt to connect each channel. It replaces an older one, e.g. when the operator chooses another DAW
   * while one is being reconnected.
   */
  const wishes = new Map<string, object>();
  let lastInput = 0;
  let isDue = false;

  const dawChannels = () => Object.entries(store.getState().channels).filter(([, { type }]) => type === 'daw-audio');
  const isHeard = (name: string) => running.get(name) !== undefined && inputs.get(name) === running.get(name)?.input;

  // A failed request leaves the list as it was. If it is still unknown, the next follow with a DAW
  // channel asks again.
  const refreshDawInstances = async (): Promise<void> => {
    const answer = await host?.listInstances?.().catch(() => undefined);
    if (answer?.ok) instances.update(() => answer.instances);
  };

  /** Resolves to true once the plug-in feeds the channel. The previous one feeds it until then. */
  const connect = async (name: string, instance: DawInstance, wish: object): Promise<boolean> => {
    const opened = await host?.connect?.(instance.id).catch(() => undefined);
    // The channel may have been removed, or another attempt started, during the wait. Nothing
    // below waits, so the switch to the new input happens in one go.
    if (!opened?.ok || wishes.get(name) !== wish || !channels.get(name) || tools.ended.aborted) return false;

    let isOpen = true;
    const input: SoundInput = {
      id: `daw-${++lastInput}`,
      plugInto: ({ intake }) =>
        intake.open({ address: opened.address }, () => {
          isOpen = false;
          // An input that was already replaced may end late. Without this check it would silence
          // its successor.
          if (running.get(name)?.input !== input) return;
          running.delete(name);
          inputs.set(name, null);
          followSoon();
        }),
      isProducing: () => isOpen,
      stop: () => {
        isOpen = false;
      },
    };
    // Registered before inputs.set, so if dropping the old input makes it end, its callback
    // already sees that it is not the current one.
    running.set(name, { instanceId: instance.id, input });
    // The new hint makes the channel look for this plug-in from now on, also after the operator
    // chose a different one.
    channels.update(name, { dawHint: hintOf(instance), connected: true, error: undefined });
    inputs.set(name, input);
    addLog(`[daw-audio] ${name}: connected to ${instance.id}`);
    return true;
  };

  // Registers an attempt under a fresh object, compared by identity. It removes only its own
  // token, since a newer attempt may hold the name by then. The final followSoon is needed because
  // followChannel starts nothing while an attempt is registered.
  const wishFor = async (name: string, attempt: (wish: object) => Promise<boolean>): Promise<boolean> => {
    const wish = {};
    wishes.set(name, wish);
    const isFed = await attempt(wish);
    if (wishes.get(name) === wish) wishes.delete(name);
    followSoon();
    return isFed;
  };

  const bringBack = (name: string, instance: DawInstance) =>
    wishFor(name, async (wish) => {
      const isListed = () => instances.getState()?.some(({ id }) => id === instance.id) === true;
      // Retrying ends when the plug-in leaves the list, the channel is removed, another attempt
      // takes over or Studio ends.
      const isWanted = () =>
        !tools.ended.aborted && wishes.get(name) === wish && isListed() && channels.get(name) !== undefined;
      if (!(await connect(name, instance, wish))) await keepTrying(() => connect(name, instance, wish), isWanted);
      return isHeard(name);
    });

  const followChannel = (name: string, channel: StudioAudioChannel, listed: readonly DawInstance[]) => {
    const own = listed.find(({ id }) => id === running.get(name)?.instanceId);
    if (isHeard(name)) {
      // Remember the new name of a renamed track, to find it next time.
      if (own && JSON.stringify(channel.dawHint) !== JSON.stringify(hintOf(own)))
        channels.update(name, { dawHint: hintOf(own) });
      return;
    }
    // Read again for each channel, because an earlier one in the same pass may just have claimed a
    // plug-in through its hint.
    const all = store.getState().channels;
    const match = matchDawInstance(readHint(channel), listed, hintsOf(all, name));
    if (match.kind === 'found' && !wishes.has(name)) {
      // Claims the plug-in before it answers, so that no other channel matches it meanwhile.
      channels.update(name, { dawHint: hintOf(match.instance) });
      void bringBack(name, match.instance);
    }
    const { label, attention } = describeDawChannel(name, all, listed);
    const error = attention ? label : undefined;
    // This write queues another follow, so it must happen only on a difference. A closed DAW is
    // written once as disconnected with its error; the next pass finds the same values and stops.
    if (channel.connected || channel.error !== error) channels.update(name, { connected: false, error });
  };

  const follow = () => {
    if (tools.ended.aborted) return;
    // The next channel of that name may be another DAW's.
    for (const name of wishes.keys()) if (!channels.get(name)) wishes.delete(name);
    for (const [name, { input }] of running) {
      if (channels.get(name)?.type === 'daw-audio') continue;
      running.delete(name);
      // Another kind of source may already have its own input under this name, and that one must
      // stay.
      if (inputs.get(name) === input) inputs.set(name, null);
    }
    const listed = instances.getState();
    if (listed) for (const [name, channel] of dawChannels()) followChannel(name, channel, listed);
    else if (dawChannels().length > 0) void refreshDawInstances();
  };
  const followSoon = () => {
    if (isDue) return;
    isDue = true;
    queueMicrotask(() => {
      // Cleared before follow runs, so that changes made by follow itself can queue the next pass.
      isDue = false;
      follow();
    });
  };

  const stops = [
    host?.onInstances?.((listed) => instances.update(() => listed)),
    instances.subscribe(followSoon),
    watchFields(store, ['channels'], followSoon),
  ];
  // Saved channels cause no change event, so the first pass has to be started here.
  followSoon();

  return {
    instances,
    actions: {
      refreshDawInstances,
      /** Resolves to true once the DAW is a source, even if it has not answered yet. */
      addDawAudioSource: async (instance: DawInstance): Promise<boolean> => {
        const isListed = instances.getState()?.some(({ id }) => id === instance.id);
        const isAdded = instancesTaken(store.getState().channels).has(instance.id);
        if (isAdded || !isListed) {
          notices.showNoticeModal(isAdded ? ALREADY_ADDED : NOT_FOUND);
          return false;
        }
        const name = freeInputName(labelOf(instance), store.getState().channels, [AUDIO_INTERFACE_CHANNEL]);
        // The id comes from the channel name, not the plug-in, so it stays the same when another
        // plug-in takes over.
        const given = { type: 'daw-audio', ownership: 'external', sourceId: `daw:${name}` } as const;
        channels.put(name, createMixerChannelRecord({ ...given, dawHint: hintOf(instance) }));
        addLog(`[daw-audio] ${name}: added`);
        return true;
      },
      /** Connects another plug-in to a channel. */
      attachDawChannel: async (name: string, instance: DawInstance): Promise<boolean> => {
        // The channel's own hint is left out: the operator may choose the very plug-in that it is
        // still waiting for.
        const isTaken = instancesTaken(store.getState().channels, name).has(instance.id);
        const isFed = isHeard(name) && running.get(name)?.instanceId === instance.id;
        if (isFed || (!isTaken && (await wishFor(name, (wish) => connect(name, instance, wish))))) return true;
        notices.showNoticeModal(NOT_CONNECTED);
        return false;
      },
    },
    // Only unsubscribes. A queued follow and running attempts stop through tools.ended.
    dispose: () => {
      for (const stop of stops) stop?.();
    },
  };
};
