/*
 * Groups the relays into the people lists, counting somebody as muted only if their audio channel
 * exists and is muted, and regroups only when the relays or channels change.
 */
import { useMemo } from 'react';
import { useStudio } from '../../runtime';
import { groupParticipants, type PeopleGroups } from './participants';

export const usePeople = (): PeopleGroups => {
  const relays = useStudio((state) => state.relays);
  const channels = useStudio((state) => state.channels);
  return useMemo(
    () => groupParticipants(relays, ({ audioChannelName = '' }) => channels[audioChannelName]?.muted === true),
    [relays, channels],
  );
};
