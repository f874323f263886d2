import type { Composition } from '../composition';
import { buildProgramLayers } from '../drawing';
import type { Feeds } from '../feeds';
import { leadsProduction } from '../guests';
import { isBroadcasting, type StudioState } from '../runtime';

/** All that goes out is announced as a camera. */
export const SENT_AS = 'camera';

type Captured = ReturnType<Feeds['sources']['getState']>;

/** A source that delivers nothing leaves the picture as empty as no source at all. */
const drawsAnything = (composition: Composition, captured: Captured): boolean =>
  buildProgramLayers(composition).some((layer) => !('sourceId' in layer) || layer.sourceId in captured);

type Given = { state: StudioState; onAir: Composition; captured: Captured; isOwnPhone: boolean };

/** Why the Studio cannot send to the production that it has found; empty when it can. */
export const joinRefusal = ({ state, onAir, captured, isOwnPhone }: Given): string => {
  const { supportedSources, production } = state.contributorSession;
  if (isBroadcasting(state)) return 'End the current owner broadcast before joining another production.';
  // Its people would lose picture and sound, and their host.
  if (state.system === 'varbinar') return 'Leave the webinar before joining another production.';
  // Another Studio of the account may join: this one would wait at its own door.
  if (production && production.id === state.remoteProduction?.id && leadsProduction(state))
    return 'This is your own production. Send the link to your guest.';
  if (supportedSources.length > 0 && !supportedSources.includes(SENT_AS))
    return 'Studio Vero is not supported by this production.';
  // In somebody else's show the first edit, which is Preview as it stands, is sent with the join.
  const takesByHand = isOwnPhone && state.studioScreenMode === 'studio';
  if (drawsAnything(takesByHand ? onAir : state, captured)) return '';
  return takesByHand
    ? 'Vero is empty. Press TAKE before you send it.'
    : 'Add at least one visible source before sending Vero.';
};
