import { derive, type Readable } from '../../../store';
import { isAtWork, type StudioState } from '../../runtime';
import type { ChannelBook } from '../channelBook';
import { MASTER_BUS } from '../model/routing';
import type { GuestGroupStore } from './guestGroupStore';
import { BACKSTAGE_GROUP_ID } from './guestGroups';
import { reconcileGuestAudioChannels } from './relayChannels';
import { type Choices, type Hearing, isHeardOnceLetIn, whoHears } from './whoHears';

type Given = {
  store: Readable<StudioState>;
  channels: Pick<ChannelBook, 'update'>;
  groups: Pick<GuestGroupStore, 'getState' | 'getTalkback' | 'subscribe' | 'setException' | 'setOnAir'>;
  userId: string;
};

type WithAbsent = Choices & Pick<StudioState, 'absentGuests' | 'restingChannels'>;

/** As if those were here whose lines have just failed. */
const withAbsentGuests = ({ absentGuests, restingChannels, ...choices }: WithAbsent): Choices => {
  const relays = [...choices.relays, ...absentGuests];
  const { channels } = reconcileGuestAudioChannels(relays, { channels: choices.channels, restingChannels });
  return { ...choices, relays, channels };
};

/** Who hears whom now, and the keys that change it for one channel. */
export const createHearing = ({ store, channels, groups, userId }: Given) => {
  const choices = (): Choices => {
    const { channels: all, relays, system, remoteProduction } = store.getState();
    const ofGroups = { groups: groups.getState(), talkback: groups.getTalkback() };
    return { channels: all, relays, system, remoteProduction, ...ofGroups, userId };
  };
  const hearing: Readable<Hearing> = derive([store, groups], choices, whoHears);
  const choicesWithAbsent = (): WithAbsent => {
    const { absentGuests, restingChannels } = store.getState();
    return { ...choices(), absentGuests, restingChannels };
  };
  return {
    hearing,
    /** Who should hear whom: a guest whose line has failed has no channel for now, and is missed. */
    expected: derive([store, groups], choicesWithAbsent, (given) =>
      given.absentGuests.length > 0 ? whoHears(withAbsentGuests(given)) : hearing.getState(),
    ),
    /**
     * Before a show: whether they are heard from its start. Who was in the picture of the last one does not count, unless
     * it has only broken off.
     */
    isHeardOnceLetIn: (relayId: string): boolean => {
      const { groups: all, ...others } = choices();
      const seen = isAtWork(store.getState()) ? all.seen : [];
      return isHeardOnceLetIn(relayId, { ...others, groups: { ...all, seen } });
    },
    /** The "Broadcast" key of a source is its own. Everything else is an exception to the rules of the groups. */
    setChannelSend: (name: string, bus: string, isOn: boolean): void => {
      const isGuest = typeof hearing.getState().channels[name]?.ownBus === 'string';
      if (isGuest || bus !== MASTER_BUS) groups.setException(name, bus, isOn);
      else channels.update(name, { isOnAir: isOn });
    },
    /** Puts the groups of these guests on the broadcast, but never Backstage: people talk freely there. */
    openGroupsOf: (voices: readonly string[]): void => {
      const { channels: all, guests } = hearing.getState();
      const buses = voices.map((name) => all[name]?.ownBus);
      for (const { group } of guests.filter(({ bus }) => buses.includes(bus)))
        if (group !== BACKSTAGE_GROUP_ID) groups.setOnAir(group, true);
    },
  };
};
