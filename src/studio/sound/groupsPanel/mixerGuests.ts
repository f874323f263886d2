import { useMemo, useSyncExternalStore } from 'react';
import { useStore } from '../../../store';
import { nameInitials } from '../../drawing';
import { guestNameOf } from '../../remote';
import { useStudio } from '../../runtime';
import { useSound } from '../createSound';
import { type GuestGroupState, listGuestGroups } from '../guests/guestGroups';
import { busKeyOf } from '../guests/guestRelays';
import { groupsIn } from '../guests/guestsByGroup';
import { guestIdOfBus } from '../model/routing';

/** An admitted guest, as the mixer shows them. */
export type MixerGuest = {
  bus: string;
  group: string;
  label: string;
  initials: string;
  pictureUrl: string;
  color: string;
};
export type GuestGroup = ReturnType<typeof listGuestGroups>[number];

const FACE_COLOURS = ['#c0569a', '#3d8bd9', '#2fb38a', '#e08a2e', '#8a93a8', '#4fb3c9', '#a0b83a', '#9a6be0'];

/** Always the same for one text, so that a guest has one color everywhere. */
export const colorForName = (text: string): string => {
  let hash = 0;
  for (let at = 0; at < text.length; at += 1) hash = (Math.imul(hash, 31) + text.charCodeAt(at)) | 0;
  return FACE_COLOURS[Math.abs(hash) % FACE_COLOURS.length] ?? '';
};

const withoutAudio = (name: string): string => name.replace(/\s+audio$/i, '').trim();

export const initialsOf = (name: string): string => nameInitials(withoutAudio(name));

export const useGuestGroupState = (): GuestGroupState => {
  const { guestGroups } = useSound();
  return useSyncExternalStore(guestGroups.subscribe, guestGroups.getState);
};

export const useMixerGuests = (): { guests: MixerGuest[]; groups: GuestGroup[]; state: GuestGroupState } => {
  const hearing = useStore(useSound().hearing, (all) => all);
  const stored = useGuestGroupState();
  const relays = useStudio((studio) => studio.relays);
  const system = useStudio((studio) => studio.system);
  return useMemo(() => {
    const state = groupsIn({ system }, stored);
    const guests = hearing.guests.map(({ bus, group }) => {
      const relay = relays.find((one) => busKeyOf(one) === guestIdOfBus(bus));
      const label = withoutAudio((relay && guestNameOf(relay)) || hearing.channels[bus]?.label || 'Guest');
      const pictureUrl = relay?.guestPictureUrl ?? '';
      return { bus, group, label, initials: initialsOf(label), pictureUrl, color: colorForName(bus) };
    });
    return { guests, groups: listGuestGroups(state), state };
  }, [hearing, relays, system, stored]);
};

/** Whether viewers hear somebody who waits at the door as soon as they are let in, or from the start of the next show. */
export const useIsHeardOnceLetIn = (relayId: string): boolean => {
  const { isHeardOnceLetIn } = useSound();
  // It depends on the groups, too.
  useGuestGroupState();
  return useStudio(() => isHeardOnceLetIn(relayId));
};
