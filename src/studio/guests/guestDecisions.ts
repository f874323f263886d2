import type { Store } from '../../store';
import {
  contributionIdOf,
  type EncoderRecord,
  type GuestRecord,
  guestNameOf,
  isInviteSlot,
  isRtmpInput,
  isSharedScreen,
  shareRelayId,
} from '../remote';
import type { StudioState } from '../runtime';
import type { Sound } from '../sound';
import type { GuestList } from './guestList';
import type { InviteLinksStore } from './inviteLinks';
import type { Places } from './onAir/places';
import { type AskProduction, contributionOf, UnknownToService, wordsOf } from './productionCalls';
import { openProductionId } from './state';

type Given = {
  store: Store<StudioState>;
  list: GuestList;
  ask: AskProduction;
  links: InviteLinksStore;
  /** For the input of an encoder, which the service ends by another call. */
  removeInput: (input: EncoderRecord) => Promise<void>;
  places: Pick<Places, 'hide' | 'hideEverywhere'>;
  sound: { mixer: { channels: Pick<Sound['mixer']['channels'], 'update'> } };
  addLog: (line: string) => void;
};

/** The operator's decisions about one guest or one invitation. A decision counts once the service has confirmed it. */
export const createGuestDecisions = ({ store, list, ask, links, places, sound, addLog, removeInput }: Given) => {
  const setGuestAdmission = async (
    relayId: string,
    status: 'approved' | 'declined',
    /** If set, they cannot ask again. */
    declineFor?: 'webinar',
  ): Promise<void> => {
    const relay = list.find(relayId);
    const ids = contributionOf(relay, 'This guest request is not linked to a production contribution.');
    if (!relay || relay.admissionStatusSaving) return;
    // Noted before the answer, which may be lost.
    const isLetInHere = relay.isLetInHere === true || status === 'approved';
    list.patchRelay(relayId, { admissionStatusSaving: true, admissionError: undefined, isLetInHere });
    try {
      const answer = await ask('setContributionAdmission', { ...ids, status, ...(declineFor && { declineFor }) });
      list.confirm(relayId, answer, { admissionStatus: status }, ({ admissionStatus }) => ({
        admissionStatus,
        admissionStatusSaving: false,
        admissionConfirmedAt: performance.now(),
      }));
      addLog(`[remote] ${status} admission confirmed for ${guestNameOf(relay)}.`);
    } catch (failure) {
      // The answer may only have been lost. Then the list shows more than what was confirmed before.
      list.patchRelay(relayId, { admissionStatusSaving: false, admissionConfirmedAt: undefined });
      if (await list.showsAfterAll(relayId, ({ admissionStatus }) => admissionStatus === status)) return;
      const admissionError = wordsOf(failure, 'Unable to update the guest admission request.');
      list.patchRelay(relayId, { admissionError });
      addLog(`[remote] admission update failed for ${guestNameOf(relay)}: ${admissionError}`);
      throw new Error(admissionError);
    }
  };

  /** Takes the guest and their screen off the air at once, whatever the service answers. */
  const removeGuest = async (relay: GuestRecord): Promise<void> => {
    const { id, audioChannelName } = relay;
    // The service cannot remove a phone that has come without an invitation.
    const ids = relay.contributionId ? contributionOf(relay) : undefined;
    for (const each of [id, shareRelayId(id)]) places.hideEverywhere(each);
    if (audioChannelName) sound.mixer.channels.update(audioChannelName, { muted: true });
    list.patchRelay(id, { removalError: undefined });
    if (!ids) return;
    try {
      await ask('revokeContribution', ids);
    } catch (failure) {
      const isThere = await list.showsAfterAll(id, () => true);
      if (failure instanceof UnknownToService || !(isThere || list.findAbsent(id))) return;
      const removalError = wordsOf(failure, 'The guest could not be removed.');
      list.patchRelay(id, { removalError });
      throw new Error(removalError);
    }
  };

  /** For a guest who left minutes ago. They may come back by their link until the show ends. */
  const endWayBack = async (relayId: string): Promise<void> => {
    const productionId = openProductionId(store.getState());
    if (!productionId) return;
    try {
      await ask('revokeContribution', { productionId, contributionId: contributionIdOf(relayId) });
    } catch (failure) {
      if (!(failure instanceof UnknownToService)) throw failure;
    }
  };

  /** Removes a guest from the production, or revokes an invitation. */
  const revokeRemoteCameraSlot = async (relayId: string): Promise<void> => {
    const relay = list.find(relayId) ?? list.findAbsent(relayId);
    if (relay && isRtmpInput(relay)) return removeInput(relay);
    // The guest stays, and goes on sharing it.
    if (relay && isSharedScreen(relay)) return places.hide(relayId);
    if (relay && isInviteSlot(relay)) {
      const { productionId = '', inviteId = '' } = relay;
      await ask('revokeInvite', { productionId, inviteId });
      links.forget(inviteId);
    } else if (relay) await removeGuest(relay);
    else if (relayId in store.getState().metGuests) await endWayBack(relayId);
    list.remove([relayId]);
    addLog(`[remote] removed ${relay?.name || relayId}`);
  };

  return {
    setGuestAdmission,
    revokeRemoteCameraSlot,
  };
};
export type GuestDecisions = ReturnType<typeof createGuestDecisions>;
