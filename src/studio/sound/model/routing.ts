import { isDesktopSound } from '../channels';

/** The bus of the viewers. Each guest has a bus of their own, without their own sound. */
export const MASTER_BUS = 'master';
const GUEST_BUS = 'guest:';

export const guestBusId = (guestId: string): string => `${GUEST_BUS}${guestId}`;
export const isGuestBus = (bus: string): boolean => bus.startsWith(GUEST_BUS) && bus.length > GUEST_BUS.length;
export const guestIdOfBus = (bus: string): string | null => (isGuestBus(bus) ? bus.slice(GUEST_BUS.length) : null);

const IN_THE_ROOM = ['microphone', 'audio-interface', 'manual-external', 'daw-audio'];

export const canListenToType = (type: string): boolean => !isDesktopSound(type);

/** By default, the operator does not hear sources in their own room. */
export const isChannelListening = (type: string, listen: boolean | undefined): boolean =>
  canListenToType(type) && (listen ?? !IN_THE_ROOM.includes(type));
