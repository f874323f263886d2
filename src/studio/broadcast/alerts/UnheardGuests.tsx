/*
 * Finds guests whose layer is on in the on-air picture while none of their channels reaches the
 * master bus, and offers to put their groups on air. The picture gives relay ids, the relays turn
 * these into buses, and the buses lead to the mixer's guests and their channels.
 */
import { MicOff } from 'lucide-react';
import { Button, Notice } from '../../../ui';
import { isLayerOn } from '../../composition';
import { useProgram } from '../../program';
import { isAtWork, useOpenMatters, useStore, useStudio } from '../../runtime';
import { BACKSTAGE_GROUP_ID, guestBusId, isGroupOnAir, MASTER_BUS, useMixerGuests, useSound } from '../../sound';
import { useIsOnlyRecorded } from './useIsOnlyRecorded';

const NAMES = new Intl.ListFormat('en-GB');

/** Viewers see these guests, but their group is off the broadcast, as after a break. */
export const UnheardGuests = () => {
  const isWorking = useStudio(isAtWork);
  const isOnlyRecorded = useIsOnlyRecorded();
  const relays = useStudio((state) => state.relays);
  const seen = useStore(useProgram().onAir, ({ composition }) => composition.remoteSources);
  const { guests, state } = useMixerGuests();
  const { guestGroups, hearing } = useSound();
  const channels = useStore(hearing, (all) => all.channels);

  const seenIds = seen.flatMap((layer) => (isLayerOn(layer) ? [layer.relayId] : []));
  // The bus is what picture and mixer have in common. It is built from the contribution's id, or
  // from the relay's own id if there is none.
  const seenBuses = relays.flatMap(({ id, contributionId }) =>
    seenIds.includes(id) ? [guestBusId(contributionId || id)] : [],
  );
  const unheard = guests.flatMap((guest) => {
    // Whoever is in the picture when the show begins is on stage from then on.
    const isOff = guest.group !== BACKSTAGE_GROUP_ID && !isGroupOnAir(state, guest.group);
    if (!seenBuses.includes(guest.bus) || !isOff) return [];
    const voices = Object.keys(channels).filter((name) => channels[name]?.ownBus === guest.bus);
    // One voice that sends to the master is enough: a guest with two channels, one of them routed
    // there, is not listed.
    const isHeard = voices.some((name) => channels[name]?.sends.includes(MASTER_BUS));
    // A guest without any channel has nothing to let through, so no notice is due.
    return voices.length > 0 && !isHeard ? { ...guest, voices } : [];
  });
  const { open, close } = useOpenMatters('unheard-guests', isWorking ? unheard.map(({ bus }) => bus) : []);
  if (open.length === 0) return null;

  const letBeHeard = () => {
    for (const { group, voices } of unheard) {
      // A voice may have an exception of its own for the master bus. It is set to null before the
      // group goes on air.
      for (const voice of voices) guestGroups.setException(voice, MASTER_BUS, null);
      guestGroups.setOnAir(group, true);
    }
  };
  return (
    <Notice
      icon={MicOff}
      tally="alert"
      title={
        <>
          {isOnlyRecorded ? 'Your recording has no sound from' : 'Viewers do not hear'}{' '}
          <bdi>{NAMES.format(unheard.map(({ label }) => label))}</bdi>
        </>
      }
      text="They are in the picture, but their group is off the broadcast."
      onDismiss={close}
    >
      <Button onClick={letBeHeard}>Let them be heard</Button>
    </Notice>
  );
};
