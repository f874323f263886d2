import { normalizeGuestGroups } from './guests/guestGroups';
import { type Choices, type Hearing, whoHears } from './guests/whoHears';

/** Who hears whom with these channels and guests, while no group was changed. */
export const hearingOf = (choices: Partial<Choices>): Hearing =>
  whoHears({
    channels: {},
    relays: [],
    system: 'studio',
    remoteProduction: null,
    groups: normalizeGuestGroups({}),
    talkback: null,
    userId: '',
    ...choices,
  });
