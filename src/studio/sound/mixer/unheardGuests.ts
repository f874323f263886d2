import { guestNameOf } from '../../remote';
import { isCanvasOnVero, type StudioState } from '../../runtime';
import { showOf, whyUnheard } from '../guard/whyUnheard';
import { BACKSTAGE_GROUP_ID, type GuestGroupState, isGroupOnAir } from '../guests/guestGroups';
import { busKeyOf, isHeardUnseen, isRelayMuted } from '../guests/guestRelays';
import { guestAudioChannelName } from '../guests/relayChannels';
import type { Hearing } from '../guests/whoHears';
import { guestBusId } from '../model/routing';

const NAMES = new Intl.ListFormat('en-GB');

type Situation = { state: StudioState; hearing: Hearing; groups: GuestGroupState };

/**
 * Names the guests whom the host hears and viewers do not, because their group or their "Broadcast" key keeps them off
 * the air. `tip` says what helps. In a webinar, people wait on purpose, and in the show of another Studio no group helps.
 */
export const unheardGuests = ({ state, hearing, groups }: Situation): { text: string; tip: string } | undefined => {
  const { relays, channels, system, remoteProduction } = state;
  const show = showOf(state);
  if (system === 'varbinar' || remoteProduction?.isLeading === false) return undefined;
  if (show !== 'broadcast' && show !== 'recording') return undefined;

  const unheard = relays.filter((relay) => {
    const name = guestAudioChannelName(relay);
    return (
      isHeardUnseen(relay) && !isRelayMuted(relays, channels, name) && whyUnheard(hearing.channels, name) === 'routing'
    );
  });
  if (unheard.length === 0) return undefined;

  const tips = unheard.map((relay) => {
    const group = hearing.guests.find(({ bus }) => bus === guestBusId(busKeyOf(relay)))?.group ?? BACKSTAGE_GROUP_ID;
    if (isGroupOnAir(groups, group)) return '“Broadcast” is off for them.';
    if (group !== BACKSTAGE_GROUP_ID) return 'Their group is set to “NOT VERO”.';
    return `${isCanvasOnVero(state) ? 'Show them' : 'Press TAKE with them on Preview'}, or move them to “On stage”.`;
  });
  const names = unheard.map((relay) => guestNameOf(relay) || 'Guest');
  const all = NAMES.format(names);
  return {
    text: show === 'recording' ? `Your recording has no sound from ${all}.` : `Viewers do not hear ${all}.`,
    tip: new Set(tips).size === 1 ? (tips[0] ?? '') : tips.map((tip, index) => `${names[index]}: ${tip}`).join('\n'),
  };
};
