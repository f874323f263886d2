import type { RelayRecord } from '../remote';
import type { Notices } from '../runtime';
import type { Sound } from '../sound';
import type { GuestList } from './guestList';
import { type AskProduction, contributionOf, wordsOf } from './productionCalls';

type Controls = { audioMuted?: boolean; videoMuted?: boolean };

/** What somebody has said before the service closed their microphone has arrived by then. */
const HEARD_LATE_MS = 1000;

type Given = {
  list: GuestList;
  ask: AskProduction;
  sound: { mixer: { channels: Pick<Sound['mixer']['channels'], 'recall' | 'setMuted' | 'update'> } };
  notices: Pick<Notices, 'showNoticeModal'>;
  addLog: (line: string) => void;
};

const wordsFor = ({ audioMuted, videoMuted }: Controls): string =>
  Object.entries({ audio: audioMuted, video: videoMuted })
    .flatMap(([what, isHeld]) => (isHeld === undefined ? [] : `${what} ${isHeld ? 'hold' : 'release'}`))
    .join(', ');

const isAsked = ({ remoteAudioMuted = false, remoteVideoMuted = false }: RelayRecord, asked: Controls): boolean =>
  [remoteAudioMuted, undefined].includes(asked.audioMuted) && [remoteVideoMuted, undefined].includes(asked.videoMuted);

/**
 * Holds back a guest's sound or picture, or lets it through again. The service does that for everybody who receives
 * them. The audience is not made to wait for its answer: what is held back is off air here at once, and stays off.
 */
export const createGuestControls = ({ list, ask, sound, notices, addLog }: Given) => {
  /** What the operator wants since the last request. */
  const untold = new Map<string, Controls>();
  const telling = new Map<string, Promise<void>>();

  const holdHere = (relayId: string, { audioMuted, videoMuted }: Controls) => {
    const relay = list.find(relayId);
    // While the service lets nothing through, the key must not say otherwise.
    if (relay?.audioChannelName && audioMuted !== undefined)
      sound.mixer.channels.update(relay.audioChannelName, { muted: audioMuted || relay.remoteAudioMuted === true });
    if (videoMuted !== undefined) list.patchRelay(relayId, { isCameraHeld: videoMuted });
  };

  /** Gives the reason why it is not done. */
  const tell = async (relayId: string, asked: Controls): Promise<string> => {
    const relay = list.find(relayId);
    const name = relay?.guestName || relay?.name;
    try {
      const answer = await ask('setContributionControls', { ...contributionOf(relay), ...asked });
      const { remoteAudioMuted, controls } = answer.contribution;
      list.confirm(relayId, answer, {
        remoteAudioMuted: asked.audioMuted ?? Boolean(remoteAudioMuted),
        remoteVideoMuted: asked.videoMuted ?? Boolean(controls?.videoMuted),
        audioControlConfirmedAt: performance.now(),
      });
      const cleanup =
        answer.enforcement?.state === 'pending' ? '; active WHIP cleanup is pending reconciler retry' : '';
      addLog(`[remote] server-enforced contribution ${wordsFor(asked)} confirmed for ${name}${cleanup}.`);
      return '';
    } catch (failure) {
      list.patchRelay(relayId, { audioControlSaving: false });
      if (await list.showsAfterAll(relayId, (now) => isAsked(now, asked))) return '';
      const problem = wordsOf(failure, 'Unable to update contribution audio controls.');
      addLog(`[remote] contribution audio control failed for ${name}: ${problem}`);
      return problem;
    }
  };

  /** One request at a time. What was wanted meanwhile follows it. */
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
     * For a microphone that its guest may open again. They are unheard from the press on, and stay so when the service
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
      channels.setMuted(name, false);
    },
    setRemoteContributionAudioMuted: (relayId: string, audioMuted: boolean) => setControls(relayId, { audioMuted }),
    setRemoteContributionVideoMuted: (relayId: string, videoMuted: boolean) => setControls(relayId, { videoMuted }),
    /** The mixer's key. What fails is told where it was pressed: the guest's card may not be in sight. */
    holdGuest: (relayId: string, isHeld: boolean): void => {
      setControls(relayId, { audioMuted: isHeld }).catch((failure) => {
        const relay = list.find(relayId);
        if (isHeld || !relay?.remoteAudioMuted) return;
        const text = `${relay.guestName || relay.name} could not be unmuted. ${wordsOf(failure, '')}`;
        notices.showNoticeModal({ title: 'Guest still muted', text });
      });
    },
  };
};
export type GuestControls = ReturnType<typeof createGuestControls>;
