import type { MixerGuest } from '../groupsPanel/mixerGuests';
import { type GuestGroupState, groupHearsSource, groupHearsVoices } from '../guests/guestGroups';
import type { MixerInput } from '../mixer/mixerViewModel';

/** `none`: there is nothing to switch. `own`: nobody hears themselves. */
export type CellState = 'on' | 'off' | 'some' | 'none' | 'own';

export const aggregateCellState = (flags: readonly boolean[]): CellState => {
  if (flags.length === 0) return 'none';
  if (flags.every(Boolean)) return 'on';
  return flags.some(Boolean) ? 'some' : 'off';
};

type Given = {
  strip: Pick<MixerInput, 'key' | 'ownBus' | 'sends'>;
  group: string;
  /** The group of the guest whose voice it is. */
  own: string | undefined;
  guests: readonly MixerGuest[];
  state: GuestGroupState;
};

/** Whether a group hears a channel. For an empty group, its rule decides. */
export const groupCellState = ({ strip, group, own, guests, state }: Given): CellState => {
  const members = guests.filter((guest) => guest.group === group && guest.bus !== strip.ownBus);
  if (members.length > 0) return aggregateCellState(members.map(({ bus }) => strip.sends.includes(bus)));
  const isHeard = own ? groupHearsVoices(state, group, own) : groupHearsSource(state, group, strip.key);
  return isHeard ? 'on' : 'off';
};
