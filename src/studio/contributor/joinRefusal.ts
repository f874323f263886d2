import type { Composition } from '../composition';
import { buildProgramLayers } from '../drawing';
import type { Feeds } from '../feeds';
import { isInviteSlot } from '../remote';
import { isBroadcasting, type StudioState } from '../runtime';
import { codeOfLink } from './parseInviteCode';

/** The source type under which Studio joins, whatever its picture shows. */
export const SENT_AS = 'camera';

type Captured = ReturnType<Feeds['sources']['getState']>;

/** A source without a picture does not count. */
const drawsAnything = (composition: Composition, captured: Captured): boolean =>
  buildProgramLayers(composition).some((layer) => !('sourceId' in layer) || layer.sourceId in captured);

/** A Studio knows only the links that it has made itself. Those of the account's other Studios lead to them. */
const isOwnLink = ({ relays, contributorSession: { inviteCode } }: StudioState): boolean =>
  inviteCode !== '' &&
  relays.some((relay) => isInviteSlot(relay) && codeOfLink(relay.inviteUrl ?? '').toUpperCase() === inviteCode);

type Given = { state: StudioState; onAir: Composition; captured: Captured; isOwnPhone: boolean };

/** The only reason that the operator can settle in the dialog. */
export const NOTHING_TO_SEND = 'Add a camera, a picture or a text first.';

/** Why Studio cannot join the production that it has found; an empty text if it can. */
export const joinRefusal = ({ state, onAir, captured, isOwnPhone }: Given): string => {
  const { supportedSources } = state.contributorSession;
  if (isBroadcasting(state)) return 'End your own broadcast before joining another production.';
  // The people in the webinar would lose picture and sound.
  if (state.system === 'varbinar') return 'Leave the webinar before joining another production.';
  if (isOwnLink(state)) return 'This is your own production. Send the link to your guest.';
  if (supportedSources.length > 0 && !supportedSources.includes(SENT_AS))
    return 'Studio Vero is not supported by this production.';
  // In another show, the canvas itself is sent. The operator's own phone gets what is taken to Vero.
  const takesByHand = isOwnPhone && state.studioScreenMode === 'studio';
  if (drawsAnything(takesByHand ? onAir : state, captured)) return '';
  return takesByHand ? 'Vero is empty. Press TAKE before you send it.' : NOTHING_TO_SEND;
};
