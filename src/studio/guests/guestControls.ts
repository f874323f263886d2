import { guestNameOf, type RelayRecord } from '../remote';
import type { Notices } from '../runtime';
import type { Sound } from '../sound';
import type { GuestList } from './guestList';
import { type AskProduction, contributionOf, wordsOf } from './productionCalls';

type Controls = { audioMuted?: boolean; videoMuted?: boolean };

/** By then, everything said before the service closed the microphone has arrived. */
const HEARD_LATE_MS = 1000;

type Given = {
  list: GuestList;
  ask: AskProduction;
  sound: { mixer: { channels: Pick<Sound['mixer']['channels'], 'recall' | 'setMuted'> } };
  notices: Pick<Notices, 'showNoticeModal'>;
  addLog: (line: string) => void;
};

const wordsFor = ({ audioMuted, videoMuted }: Controls): string =>
  Object.entries({ audio: audioMuted, video: videoMuted })
    .flatMap(([what, isHeld]) => (isHeld === undefined ? [] : `${what} ${isHeld ? 'hold' : 'release'}`))
    .join(', ');

/** Whether the relay is as the operator has asked. */
const isAsked = ({ remoteAudioMuted = false, remoteVideoMuted = false }: RelayRecord, asked: Controls): boolean =>
  (asked.audioMuted ?? remoteAudioMuted) === remoteAudioMuted &&
  (asked.videoMuted ?? remoteVideoMuted) === remoteVideoMuted;

/**
 * Holds back a guest's sound or picture, or releases it. The service does this for everybody who receives the guest.
 * Studio does not wait for its answer: it takes the sound or picture off the air at once, and keeps it off.
 */
export const createGuestControls = ({ list, ask, sound, notices, addLog }: Given) => {
  /** Decisions that have not been sent yet. */
  const untold = new Map<string, Controls>();
  const telling = new Map<string, Promise<void>>();

  const holdHere = (relayId: string, { audioMuted, videoMuted }: Controls) => {
    const relay = list.find(relayId);
    // While the service holds the sound back, the mixer must show the guest as muted.
    if (relay?.audioChannelName && audioMuted !== undefined)
      sound.mixer.channels.setMuted(relay.audioChannelName, audioMuted || relay.remoteAudioMuted === true);
    if (videoMuted !== undefined) list.patchRelay(relayId, { isCameraHeld: videoMuted });
  };

  /** Returns the reason if it failed, else an empty text. */
  const tell = async (relayId: string, asked: Controls): Promise<string> => {
    const relay = list.find(relayId);
    const name = relay && guestNameOf(relay);
    try {
      const answer = await ask('setContributionControls', { ...contributionOf(relay), ...asked });
      const { audioMuted, videoMuted } = asked;
      const voice = audioMuted !== undefined && { remoteAudioMuted: audioMuted };
      const picture = videoMuted !== undefined && { remoteVideoMuted: videoMuted };
      list.confirm(relayId, answer, { ...voice, controls: asked }, () => ({
        ...voice,
        ...picture,
        audioControlConfirmedAt: performance.now(),
      }));
      const cleanup =
        answer.enforcement?.state === 'pending' ? '; active WHIP cleanup is pending reconciler retry' : '';
      addLog(`[remote] server-enforced contribution ${wordsFor(asked)} confirmed for ${name}${cleanup}.`);
      return '';
    } catch (failure) {
      // The answer may only have been lost. Then the list shows more than what was confirmed before.
      list.patchRelay(relayId, { audioControlSaving: false, audioControlConfirmedAt: undefined });
      if (await list.showsAfterAll(relayId, (now) => isAsked(now, asked))) return '';
      const problem = wordsOf(failure, 'Unable to update contribution audio controls.');
      addLog(`[remote] contribution audio control failed for ${name}: ${problem}`);
      return problem;
    }
  };

  /** Sends one request at a time; decisions made in the meantime follow in the next one. */
  const tellAll = async (relayId: string): Promise<void> => {
    let problem = '';
    for (let asked = untold.get(relayId); asked; asked = untold.get(relayId)) {
      untold.delete(relayId);
      list.patchRelay(relayId, { audioControlSaving: true, audioControlError: undefined });
      problem = await tell(relayId, asked);
      holdHere(relayId, { ...asked, ...untold.get(relayId) });
    }
    list.patchRelay(relayId, { audioControlSaving: false, audioControlError: problem || undefined });
    if (problem) throw new Error(problem);
  };

  const setControls = async (relayId: string, wanted: Controls): Promise<void> => {
    contributionOf(list.find(relayId));
    holdHere(relayId, wanted);
    untold.set(relayId, { ...untold.get(relayId), ...wanted });
    const running = telling.get(relayId) ?? tellAll(relayId).finally(() => telling.delete(relayId));
    telling.set(relayId, running);
    await running;
  };

  return {
    /**
     * For a microphone that the guest may open again. Silences them at once, and keeps them silent if the service
     * refuses the decision.
     */
    closeMicrophone: async (relayId: string, decide: () => Promise<void>): Promise<void> => {
      const { channels } = sound.mixer;
      const name = list.find(relayId)?.audioChannelName ?? '';
      const wasMuted = channels.recall(name)?.muted === true;
      channels.setMuted(name, true);
      await decide();
      if (wasMuted) return;
      await new Promise((passed) => setTimeout(passed, HEARD_LATE_MS));
      // The service may hold the sound back by now.
      channels.setMuted(name, list.find(relayId)?.remoteAudioMuted === true);
    },
    setRemoteContributionAudioMuted: (relayId: string, audioMuted: boolean) => setControls(relayId, { audioMuted }),
    setRemoteContributionVideoMuted: (relayId: string, videoMuted: boolean) => setControls(relayId, { videoMuted }),
    /** The mute key in the mixer. A failure opens a dialog, because the guest's card may be out of sight. */
    holdGuest: (relayId: string, isHeld: boolean): void => {
      setControls(relayId, { audioMuted: isHeld }).catch((failure) => {
        const relay = list.find(relayId);
        if (isHeld || !relay?.remoteAudioMuted) return;
        const text = `${guestNameOf(relay)} could not be unmuted. ${wordsOf(failure, '')}`;
        notices.showNoticeModal({ title: 'Guest still muted', text });
      });
    },
  };
};
export type GuestControls = ReturnType<typeof createGuestControls>;
