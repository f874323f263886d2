import type { GuestRelay, RelayRecord } from '../remote';
import { isInviteSlot } from '../remote';
import type { GuestList } from './guestList';
import type { InviteLinksStore } from './inviteLinks';
import { type AskProduction, wordsOf } from './productionCalls';

type Given = { list: GuestList; ask: AskProduction; links: InviteLinksStore; addLog: (line: string) => void };

const nameOf = ({ guestName, name }: RelayRecord): string => guestName || name;
const NOT_LINKED = 'This guest is not linked to a production contribution.';

/** What the operator decides about one guest or one invitation. It is done when the service says so. */
export const createGuestDecisions = ({ list, ask, links, addLog }: Given) => {
  const needContribution = (relayId: string, refusal: string) => {
    const relay = list.find(relayId);
    if (!relay?.productionId || !relay.contributionId) throw new Error(refusal);
    return { relay, ids: { productionId: relay.productionId, contributionId: relay.contributionId } };
  };

  const setGuestAdmission = async (relayId: string, status: 'approved' | 'declined'): Promise<void> => {
    const refusal = 'This guest request is not linked to a production contribution.';
    const { relay, ids } = needContribution(relayId, refusal);
    if (relay.admissionStatusSaving) return;
    list.patchRelay(relayId, { admissionStatusSaving: true, admissionError: undefined });
    try {
      const answer = await ask('setContributionAdmission', { ...ids, status });
      list.confirm(relayId, answer, {
        admissionStatus: answer.contribution.admissionStatus ?? status,
        admissionStatusSaving: false,
        admissionConfirmedAt: Date.now(),
      });
      addLog(`[remote] ${status} admission confirmed for ${nameOf(relay)}.`);
    } catch (failure) {
      const admissionError = wordsOf(failure, 'Unable to update the guest admission request.');
      list.patchRelay(relayId, { admissionStatusSaving: false, admissionError });
      addLog(`[remote] admission update failed for ${nameOf(relay)}: ${admissionError}`);
      throw new Error(admissionError);
    }
  };

  /** The service itself holds a guest's sound or picture back, or lets it through again. */
  const setControl = async (relayId: string, control: 'audio' | 'video', isHeld: boolean): Promise<void> => {
    const { relay, ids } = needContribution(relayId, NOT_LINKED);
    if (relay.audioControlSaving) return;
    list.patchRelay(relayId, { audioControlSaving: true, audioControlError: undefined });
    const isAudio = control === 'audio';
    try {
      const answer = await ask('setContributionControls', {
        ...ids,
        ...(isAudio ? { audioMuted: isHeld } : { videoMuted: isHeld }),
      });
      const decided: Partial<GuestRelay> = isAudio ? { remoteAudioMuted: isHeld } : { remoteVideoMuted: isHeld };
      const other: Partial<GuestRelay> = isAudio
        ? { remoteVideoMuted: Boolean(answer.contribution.controls?.videoMuted) }
        : { remoteAudioMuted: Boolean(answer.contribution.remoteAudioMuted) };
      list.confirm(relayId, answer, {
        ...{ ...decided, ...other },
        audioControlSaving: false,
        audioControlConfirmedAt: Date.now(),
      });
      const cleanup =
        answer.enforcement?.state === 'pending' ? '; active WHIP cleanup is pending reconciler retry' : '';
      const what = `${control} ${isHeld ? 'hold' : 'release'}`;
      addLog(`[remote] server-enforced contribution ${what} confirmed for ${nameOf(relay)}${cleanup}.`);
    } catch (failure) {
      const audioControlError = wordsOf(failure, 'Unable to update contribution audio controls.');
      list.patchRelay(relayId, { audioControlSaving: false, audioControlError });
      addLog(`[remote] contribution audio control failed for ${nameOf(relay)}: ${audioControlError}`);
      throw new Error(audioControlError);
    }
  };

  /** Takes a guest out of the production, or an invitation back. */
  const revokeRemoteCameraSlot = async (relayId: string): Promise<void> => {
    const relay = list.find(relayId);
    if (!relay) return;
    const { productionId = '', inviteId = '' } = relay;
    if (isInviteSlot(relay)) {
      await ask('revokeInvite', { productionId, inviteId });
      links.forget(inviteId);
    } else await ask('revokeContribution', needContribution(relayId, NOT_LINKED).ids);
    list.remove([relayId]);
    addLog(`[remote] removed ${relay.name || relayId}`);
  };

  return {
    setGuestAdmission,
    setRemoteContributionAudioMuted: (relayId: string, isMuted: boolean) => setControl(relayId, 'audio', isMuted),
    setRemoteContributionVideoMuted: (relayId: string, isMuted: boolean) => setControl(relayId, 'video', isMuted),
    revokeRemoteCameraSlot,
  };
};
export type GuestDecisions = ReturnType<typeof createGuestDecisions>;
