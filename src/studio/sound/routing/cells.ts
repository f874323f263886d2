/*
 * Works out the state, label and click action of each cell in the routing table. States come from
 * the actual sends where there are any to look at, and from the groups' rules where there are
 * none. Clicks on a group first clear the exceptions that would contradict the new value and then
 * set it for the whole group, while clicks on a guest set exceptions. The functions hold the state
 * they were created with, so they must be created again when it changes.
 */
import type { GuestGroup, MixerGuest } from '../groupsPanel/mixerGuests';
import type { GuestGroupStore } from '../guests/guestGroupStore';
import { type GuestGroupState, groupHearsVoices, groupTarget, isGroupOnAir } from '../guests/guestGroups';
import type { MixerInput } from '../mixer/mixerViewModel';
import { MASTER_BUS } from '../model/routing';
import { aggregateCellState, type CellState, groupCellState } from './cellStates';

/** A listener: the audience, one guest or a whole group. */
export type Listener =
  { kind: 'broadcast' } | { kind: 'guest'; guest: MixerGuest } | { kind: 'group'; group: GuestGroup };

export type Cell = {
  state: CellState;
  /** Set for this cell, not by the group. */
  isException: boolean;
  label: string;
  /** Missing if there is nothing to switch. */
  toggle?: () => void;
};

/**
 * Only the parts of a mixer input that are needed here. An `ownBus` marks the channel as a
 * guest's.
 */
type Strip = Pick<MixerInput, 'key' | 'title' | 'ownBus' | 'sends'>;
type Given = {
  state: GuestGroupState;
  store: Pick<GuestGroupStore, 'setException' | 'setHearsSource' | 'setHearsVoices' | 'setOnAir'>;
  guests: readonly MixerGuest[];
  inputs: readonly Strip[];
  setSend: (channel: string, bus: string, isOn: boolean) => void;
};

/**
 * The text and the action of each cell of the table. A cell never changes the buses directly: these follow from the
 * groups' rules and exceptions.
 */
export const createRoutingCells = ({ state, store, guests, inputs, setSend }: Given) => {
  const membersOf = (group: string) => guests.filter((guest) => guest.group === group);
  // Follows the order of the guests. A guest without a channel adds nothing, and one with two
  // channels adds both.
  const voicesOf = (group: string): Strip[] =>
    membersOf(group).flatMap(({ bus }) => inputs.filter(({ ownBus }) => ownBus === bus));
  const exceptionsOf = ({ key, ownBus }: Strip): Record<string, boolean> => {
    // The exception for the broadcast is taken out and put back only for a guest's channel. It is
    // compared with undefined because `false` is an exception too: it takes the guest off the air.
    const { [MASTER_BUS]: onAir, ...others } = state.exceptions[key] ?? {};
    // Groups do not decide whether the audience hears a source that is not a guest.
    return { ...others, ...(ownBus && onAir !== undefined && { [MASTER_BUS]: onAir }) };
  };
  // Looks for the key, not its value, so that an exception which switches the sound off is found
  // as well.
  const hasException = (strip: Strip, targets: readonly string[]) =>
    targets.some((target) => target in exceptionsOf(strip));
  // Passes null only for exceptions that exist, so the store is not called for the others.
  const clear = (strip: Strip, targets: readonly string[]) => {
    for (const target of targets) if (target in exceptionsOf(strip)) store.setException(strip.key, target, null);
  };

  /** `own`: the group of the guest whose voice the channel is. */
  const channelCell = (strip: Strip, listener: Listener, own?: string): Cell => {
    const { key, title, sends, ownBus } = strip;
    if (listener.kind === 'broadcast') {
      const isOn = sends.includes(MASTER_BUS);
      return {
        state: isOn ? 'on' : 'off',
        isException: hasException(strip, [MASTER_BUS]),
        label: `${title} to the broadcast`,
        // The broadcast is switched through `setSend`, for guests and other sources alike, whereas
        // the cells for guests and groups write to the store.
        toggle: () => setSend(key, MASTER_BUS, !isOn),
      };
    }
    if (listener.kind === 'guest') {
      const { bus, label } = listener.guest;
      const isOn = sends.includes(bus);
      const cell = { isException: hasException(strip, [bus]), label: `${label} hears ${title}` };
      // This comes before on and off, and leaves out `toggle`, so a guest's own microphone cannot
      // be switched on for them.
      if (bus === ownBus) return { ...cell, state: 'own' };
      return { ...cell, state: isOn ? 'on' : 'off', toggle: () => store.setException(key, bus, !isOn) };
    }
    const { id, label } = listener.group;
    // The speaker is left out of their own group, so that their own bus does not affect the mark
    // for exceptions.
    const members = membersOf(id).flatMap(({ bus }) => (bus === ownBus ? [] : bus));
    const hears = groupCellState({ strip, group: id, own, guests, state });
    return {
      state: hears,
      isException: hasException(strip, [groupTarget(id), ...members]),
      label: `${label} hears ${title}`,
      // Exceptions of single guests go first, as they would otherwise outlive the group's new
      // value. A group where one of two guests hears the sound is `some`, so a click switches it
      // on for both; the next click switches it off. A guest's voice gets an exception for the
      // group, and another source changes the group's rule.
      toggle: () => {
        clear(strip, members);
        if (own) store.setException(key, groupTarget(id), hears !== 'on');
        else store.setHearsSource(id, key, hears !== 'on');
      },
    };
  };

  /** All voices of one group together. */
  const voicesCell = (speakers: GuestGroup, listener: Listener): Cell => {
    const voices = voicesOf(speakers.id);
    if (listener.kind === 'broadcast') {
      const rule = isGroupOnAir(state, speakers.id) ? 'on' : 'off';
      const heard = aggregateCellState(voices.map(({ sends }) => sends.includes(MASTER_BUS)));
      // The rule is shown only while the group has no voices. Otherwise what is really sent wins,
      // so two voices with one on the air give `some`.
      const now = heard === 'none' ? rule : heard;
      return {
        state: now,
        isException: voices.some((voice) => hasException(voice, [MASTER_BUS])),
        label: `${speakers.label} on the broadcast`,
        toggle: () => {
          for (const voice of voices) clear(voice, [MASTER_BUS]);
          store.setOnAir(speakers.id, now !== 'on');
        },
      };
    }
    if (listener.kind === 'guest') {
      const { bus, label, group } = listener.guest;
      // The listener's own voice is no part of the answer, or their own group could never be fully
      // `on`.
      const others = voices.filter(({ ownBus }) => ownBus !== bus);
      const heard = aggregateCellState(others.map(({ sends }) => sends.includes(bus)));
      const cell = {
        isException: others.some((voice) => hasException(voice, [bus])),
        label: `${label} hears ${speakers.label}`,
      };
      // Nothing is left to hear: in the listener's own group that is `own`, elsewhere the group
      // has no voices. Neither can be switched.
      if (heard === 'none') return { ...cell, state: group === speakers.id ? 'own' : 'off' };
      // Writes one exception for each voice present, and leaves the rule between the groups as it
      // is.
      const toggle = () => {
        for (const { key } of others) store.setException(key, bus, heard !== 'on');
      };
      return { ...cell, state: heard, toggle };
    }
    const { id, label } = listener.group;
    const buses = membersOf(id).map(({ bus }) => bus);
    // Checks each pair of a voice and a listener, except a guest with themselves. For a group of
    // two that hears itself, four pairs become two; if one of them is sent, the result is `some`.
    const heard = aggregateCellState(
      voices.flatMap(({ sends, ownBus }) => buses.filter((bus) => bus !== ownBus).map((bus) => sends.includes(bus))),
    );
    const rule = groupHearsVoices(state, id, speakers.id) ? 'on' : 'off';
    const now = heard === 'none' ? rule : heard;
    const targets = [groupTarget(id), ...buses];
    return {
      state: now,
      isException: voices.some((voice) => hasException(voice, targets)),
      label: `${label} hears ${speakers.label}`,
      // Clears the exceptions for the group and for each of its guests on every voice, so that the
      // new rule applies to all of them.
      toggle: () => {
        for (const voice of voices) clear(voice, targets);
        store.setHearsVoices(id, speakers.id, now !== 'on');
      },
    };
  };

  return { channelCell, voicesCell, hasExceptions: (strip: Strip) => Object.keys(exceptionsOf(strip)).length > 0 };
};
