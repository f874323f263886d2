import type { Store } from '../../../store';
import type { Guests } from '../../guests';
import { isAdmitted, isContributor, isSilentAttendee, isSpeaker, type RelayRecord } from '../../remote';
import type { StudioState } from '../../runtime';

type Given = { store: Store<StudioState>; guests: { actions: Guests['actions'] } };

/** Returns whether everything succeeded. The person's row shows the reason of a failure. */
const told = async (...work: Promise<unknown>[]): Promise<boolean> =>
  (await Promise.allSettled(work)).every(({ status }) => status === 'fulfilled');

const isGuest = (relay: RelayRecord): boolean =>
  isContributor(relay) && Boolean(relay.contributionId) && !relay.ownerDevice;

/** The host's controls for the people of a webinar. */
export const createPeopleActions = ({ store, guests: { actions } }: Given) => {
  const find = (id: string) => store.getState().relays.find((relay) => relay.id === id);
  const room = () => store.getState().remoteProduction?.webinar;

  /** Guests in a browser close their microphone and may open it again. For others, the server holds the sound back. */
  const close = (id: string, decide: () => Promise<void>) =>
    told(
      actions.closeMicrophone(id, decide),
      ...(find(id)?.webClient ? [] : [actions.setRemoteContributionAudioMuted(id, true)]),
    );
  const mute = (id: string) => close(id, () => actions.setParticipantWebinar(id, { closeMic: true }));
  /** Opens whatever the host had closed for them. */
  const bringOnStage = (id: string, role: 'speaker' | 'cohost' = 'speaker') =>
    told(actions.setParticipantWebinar(id, { role, canUnmute: true }).then(() => actions.openAll(id)));
  /** Takes them off the air first, picture and sound, whatever the service answers. */
  const moveToAttendees = (id: string) =>
    close(id, async () => {
      await actions.setRelayStage(id, 'hidden');
      await actions.setParticipantWebinar(id, { role: 'attendee', closeMic: true });
    });
  const guestsWith = (...roles: string[]) =>
    store.getState().relays.filter((relay) => isGuest(relay) && roles.includes(relay.webinarRole ?? ''));
  /** Those who stay on stage after a meeting. */
  let onStageBefore = new Set<string>();
  const admit = (id: string) => told(actions.setGuestAdmission(id, 'approved'));

  return {
    admit,
    deny: (id: string) => told(actions.setGuestAdmission(id, 'declined')),
    denyForWebinar: (id: string) => told(actions.setGuestAdmission(id, 'declined', 'webinar')),
    admitAll: () => {
      for (const relay of store.getState().relays)
        if (isContributor(relay) && relay.contributionId && relay.admissionStatus === 'pending') admit(relay.id);
    },
    mute,
    /** Also releases the host's own mute. */
    askToUnmute: (id: string) =>
      told(
        actions.setParticipantWebinar(id, { canUnmute: true, askMic: true }),
        actions.setRemoteContributionAudioMuted(id, false),
      ),
    stopCamera: (id: string) => told(actions.setRemoteContributionVideoMuted(id, true)),
    askCamera: (id: string) => {
      const relay = find(id);
      if (relay && !isSpeaker(relay)) return bringOnStage(id);
      told(
        actions.setParticipantWebinar(id, { canCamera: true, askCamera: true }),
        actions.setRemoteContributionVideoMuted(id, false),
      );
    },
    bringOnStage: (id: string) => bringOnStage(id),
    moveToAttendees,
    makeCohost: (id: string) => bringOnStage(id, 'cohost'),
    allowShare: (id: string, canShare: boolean) => told(actions.setParticipantWebinar(id, { canShare })),
    lowerHand: (id: string) => told(actions.setParticipantWebinar(id, { lowerHand: true })),
    /** The service brings everybody on stage when a meeting begins, and leaves them there when it ends. */
    setMeetingMode: async (everyoneOnStage: boolean): Promise<void> => {
      const onStage = guestsWith('speaker', 'cohost');
      await actions.configureWebinar({ everyoneOnStage });
      if (everyoneOnStage) {
        onStageBefore = new Set(onStage.map(({ id }) => id));
        return;
      }
      // Whoever is still at the door must not come in muted.
      for (const relay of guestsWith('speaker').filter(({ id }) => !onStageBefore.has(id)))
        if (isAdmitted(relay)) moveToAttendees(relay.id);
        else told(actions.setParticipantWebinar(relay.id, { role: 'attendee' }));
    },
    /**
     * Mutes everybody who can be heard, except speakers and co-hosts. In meeting mode, it mutes them as well. Returns
     * false if somebody could not be muted, or if it has muted nobody although people on stage are heard.
     */
    muteAll: async (): Promise<boolean> => {
      const isForStage = room()?.everyoneOnStage === true;
      const isMeant = (relay: RelayRecord) =>
        isGuest(relay) && isAdmitted(relay) && !isSilentAttendee(relay) && (isForStage || !isSpeaker(relay));
      const muted = await Promise.all(
        store
          .getState()
          .relays.filter(isMeant)
          .map(({ id }) => mute(id)),
      );
      const isHeard = (relay: RelayRecord) => !relay.remoteAudioMuted && !relay.contributorSelfMuted;
      return muted.length > 0 ? muted.every(Boolean) : !guestsWith('speaker', 'cohost').some(isHeard);
    },
  };
};
