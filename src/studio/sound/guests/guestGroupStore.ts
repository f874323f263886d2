import { createStore, patch } from '../../../store';
import { sharerIdOf } from '../../remote';
import { readJson, writeJson } from '../../runtime';
import { MASTER_BUS } from '../model/routing';
import {
  BACKSTAGE_GROUP_ID,
  freeGroupColours,
  type GuestGroupState,
  groupTarget,
  isKnownGroup,
  listGuestGroups,
  type NestedFlags,
  normalizeGroupLabel,
  normalizeGuestGroups,
  resolveGuestGroup,
  STAGE_GROUP_ID,
} from './guestGroups';

const KEY = 'varnelo:guest-groups:v1';

/** `null` removes the flag, so that the rule applies again. */
const setNestedFlag = (flags: NestedFlags, outer: string, inner: string, value: boolean | null): NestedFlags => {
  const { [outer]: { [inner]: _old, ...others } = {}, ...rest } = flags;
  const next = value === null ? others : { ...others, [inner]: value };
  return Object.keys(next).length > 0 ? { ...rest, [outer]: next } : rest;
};
const withoutInner = (flags: NestedFlags, inner: string): NestedFlags =>
  Object.keys(flags).reduce((all, outer) => setNestedFlag(all, outer, inner, null), flags);

/** The rule of their group decides again whether viewers hear these guests. `isOn`: only where it was opened by hand. */
const withoutBroadcast = (exceptions: NestedFlags, buses: readonly string[], isOn?: true): NestedFlags =>
  Object.entries(exceptions).reduce((all, [channel, flags]) => {
    const isTheirs = buses.includes(sharerIdOf(channel));
    return isTheirs && (!isOn || flags[MASTER_BUS]) ? setNestedFlag(all, channel, MASTER_BUS, null) : all;
  }, exceptions);

/** The operator's guest groups, which are saved. A talkback lasts while its button is held, and is never saved. */
export const createGuestGroupStore = (storage: Storage) => {
  const store = createStore({ groups: normalizeGuestGroups(readJson(storage, KEY)), talkback: null as string | null });
  /** The buses of guests whom the operator has moved since this page began. */
  const movedByHand = new Set<string>();
  const getState = () => store.getState().groups;
  const isKnown = (id: string | null) => isKnownGroup(id, getState());

  const change = (fields: Partial<GuestGroupState>) => {
    const groups = { ...getState(), ...fields };
    const { talkback } = store.getState();
    writeJson(storage, KEY, groups);
    patch(store, { groups, talkback: isKnownGroup(talkback, groups) ? talkback : null });
  };
  const setText = (field: 'assigned' | 'linkDefaults' | 'labels' | 'colors', key: string, text: string) => {
    if (key && text && getState()[field][key] !== text) change({ [field]: { ...getState()[field], [key]: text } });
  };

  return {
    getState,
    getTalkback: () => store.getState().talkback,
    subscribe: store.subscribe,
    /** By the operator's hand, which also ends what their "Broadcast" key had set for this guest. */
    move: (bus: string, group: string): void => {
      const { assigned, exceptions, seen } = getState();
      if (!isKnown(group)) return;
      movedByHand.add(bus);
      change({
        assigned: { ...assigned, [bus]: group },
        exceptions: withoutBroadcast(exceptions, [bus]),
        seen: group === BACKSTAGE_GROUP_ID ? seen.filter((other) => other !== bus) : seen,
      });
    },
    setSeen: (seen: readonly string[]): void => change({ seen }),
    /** Ends what the "Broadcast" key had set for this guest. */
    followGroup: (bus: string): void => change({ exceptions: withoutBroadcast(getState().exceptions, [bus]) }),
    /**
     * Assigns a group to a guest who joins without approval, and returns it. Returns `undefined` for a guest who has
     * one already.
     */
    welcome: (bus: string, isOperator: boolean) => {
      if (getState().assigned[bus]) return undefined;
      const id = isOperator ? STAGE_GROUP_ID : BACKSTAGE_GROUP_ID;
      setText('assigned', bus, id);
      return listGuestGroups(getState()).find((group) => group.id === id);
    },
    /** Gives a guest the group of their link for good. They keep it when they come back, also by another link. */
    keepLinkGroup: (bus: string, linkKeys: readonly (string | undefined)[]): void => {
      if (!getState().assigned[bus]) setText('assigned', bus, resolveGuestGroup(getState(), bus, linkKeys));
    },
    /** For a guest who is back on another bus, unless the operator has moved them there since. */
    handOn: (before: string, now: string): void => {
      if (movedByHand.has(now)) return;
      // They may return to this bus later, and then bring their group along.
      movedByHand.delete(before);
      const { assigned, exceptions, seen } = getState();
      const busNow = (bus: string) => (bus === before ? now : bus);
      const moved = <Value>({ [before]: own, ...others }: Record<string, Value>): Record<string, Value> =>
        own === undefined ? others : { ...others, [now]: own };
      const flags = Object.entries(moved(exceptions)).map(([channel, targets]) => [channel, moved(targets)]);
      change({ assigned: moved(assigned), exceptions: Object.fromEntries(flags), seen: seen.map(busNow) });
    },
    setLinkDefault: (linkKey: string, group: string): void => {
      if (isKnown(group)) setText('linkDefaults', linkKey, group);
    },
    /** Returns the existing group if the name is taken. */
    createGroup: (name: string, colour?: string): string | null => {
      const label = normalizeGroupLabel(name);
      const known = listGuestGroups(getState()).find((group) => group.label.toLowerCase() === label.toLowerCase());
      if (known) return known.id;
      const color = freeGroupColours(getState()).find((free) => colour === undefined || free === colour);
      if (!label || !color) return null;
      const id = `g-${Date.now().toString(36)}${Math.random().toString(36).slice(2, 5)}`;
      change({ custom: { ...getState().custom, [id]: { label, color } } });
      return id;
    },
    renameGroup: (group: string, label: string): void => {
      if (isKnown(group)) setText('labels', group, normalizeGroupLabel(label));
    },
    setGroupColor: (group: string, color: string): boolean => {
      if (!isKnown(group) || !freeGroupColours(getState(), group).includes(color)) return false;
      const { custom } = getState();
      if (custom[group]) change({ custom: { ...custom, [group]: { ...custom[group], color } } });
      else setText('colors', group, color);
      return true;
    },
    deleteGroup: (group: string): void => {
      const { hearsVoices, exceptions } = getState();
      const { [group]: deleted, ...custom } = getState().custom;
      if (!deleted) return;
      // `normalizeGuestGroups` drops all other entries of a deleted group.
      change(
        normalizeGuestGroups({
          ...getState(),
          custom,
          hearsVoices: withoutInner(hearsVoices, group),
          exceptions: withoutInner(exceptions, groupTarget(group)),
        }),
      );
    },
    /** Off air, it also silences the members whom the operator had put on the broadcast one by one. */
    setOnAir: (group: string, isOn: boolean, members: readonly string[] = []): void => {
      const { onAir, exceptions } = getState();
      if (!isKnown(group)) return;
      change({
        onAir: { ...onAir, [group]: isOn },
        ...(!isOn && { exceptions: withoutBroadcast(exceptions, members, true) }),
      });
    },
    setHearsSource: (group: string, channel: string, value: boolean | null): void => {
      if (!isKnown(group) || !channel) return;
      change({
        hearsSources: setNestedFlag(getState().hearsSources, group, channel, value),
        exceptions: setNestedFlag(getState().exceptions, channel, groupTarget(group), null),
      });
    },
    setHearsVoices: (listener: string, speaker: string, value: boolean | null): void => {
      if (isKnown(listener) && isKnown(speaker))
        change({ hearsVoices: setNestedFlag(getState().hearsVoices, listener, speaker, value) });
    },
    setException: (channel: string, target: string, value: boolean | null): void => {
      if (channel && target) change({ exceptions: setNestedFlag(getState().exceptions, channel, target, value) });
    },
    clearExceptions: (channel: string): void => {
      const { [channel]: cleared, ...exceptions } = getState().exceptions;
      if (cleared) change({ exceptions });
    },
    setTalkback: (group: string | null): void => patch(store, { talkback: isKnown(group) ? group : null }),
  };
};
export type GuestGroupStore = ReturnType<typeof createGuestGroupStore>;
