import { derive, type Readable } from '../../../store';
import type { StudioState } from '../../runtime';
import type { ChannelBook } from '../channelBook';
import { MASTER_BUS } from '../model/routing';
import type { GuestGroupStore } from './guestGroupStore';
import { BACKSTAGE_GROUP_ID } from './guestGroups';
import { type Choices, type Hearing, isHeardOnceLetIn, whoHears } from './whoHears';

type Given = {
  store: Readable<StudioState>;
  channels: Pick<ChannelBook, 'update'>;
  groups: Pick<GuestGroupStore, 'getState' | 'getTalkback' | 'subscribe' | 'setException' | 'setOnAir'>;
  userId: string;
};

/** Who hears whom now, and the keys that change it for one channel. */
export const createHearing = ({ store, channels, groups, userId }: Given) => {
  const choices = (): Choices => {
    const { channels: all, relays, system, remoteProduction } = store.getState();
    const ofGroups = { groups: groups.getState(), talkback: groups.getTalkback() };
    return { channels: all, relays, system, remoteProduction, ...ofGroups, userId };
  };
  const hearing: Readable<Hearing> = derive([store, groups], choices, whoHears);
  return {
    hearing,
    isHeardOnceLetIn: (relayId: string): boolean => isHeardOnceLetIn(relayId, choices()),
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
