import type { TallyState } from '../../../../bridge/guests/production';
import { type Store, watchFields } from '../../../store';
import type { Program } from '../../program';
import {
  guestNameOf,
  isAdmitted,
  isContributor,
  isGuestGone,
  isScreenRelayId,
  type RelayRecord,
  relayStageLabel,
} from '../../remote';
import { hasAudience, isCanvasOnVero, type Notices, type StudioState } from '../../runtime';
import { guestBusId, isMasterSilent, type Sound } from '../../sound';
import type { GuestControls } from '../guestControls';
import type { GuestDecisions } from '../guestDecisions';
import type { GuestList } from '../guestList';
import { keepLinkGroup } from '../linkGroup';
import { type AskProduction, wordsOf } from '../productionCalls';
import { leadsProduction } from '../state';
import { ENTERS_WITHIN_MS, entryOf, hasLeftStage, isGuestShown } from './guestLayers';
import type { Places } from './places';

export type GuestStage = 'hidden' | 'preview' | 'program';

type Given = {
  store: Store<StudioState>;
  ask: AskProduction;
  list: GuestList;
  places: Places;
  program: Pick<Program, 'onAir'>;
  groups: Pick<Sound['guestGroups'], 'welcome' | 'keepLinkGroup' | 'followGroup'>;
  /** The operator's account. */
  userId: string;
  decisions: Pick<GuestDecisions, 'setGuestAdmission' | 'revokeRemoteCameraSlot'> &
    Pick<GuestControls, 'setRemoteContributionVideoMuted' | 'setRemoteContributionAudioMuted'>;
  notices: Pick<Notices, 'showNoticeModal'>;
  addLog: (line: string) => void;
};

const tallyForStage = (stage: GuestStage): TallyState => (stage === 'hidden' ? 'idle' : stage);
const HAS_GONE = /revoked|ended|not found|no longer|disconnected|left/i;

/** When the operator hides a guest who has left, no error needs to be shown. */
const isQuiet = (stage: GuestStage, relay: RelayRecord | undefined, problem: string): boolean =>
  stage === 'hidden' && (!relay || isGuestGone(relay) || HAS_GONE.test(problem));

/** A guest who has been admitted and is not on the canvas yet. */
type Entry = {
  /** The scene and the production that were open then. */
  sceneId: string;
  system: StudioState['system'];
  letInAt: number;
  /** Viewers see them only once the operator has shown them. */
  isUnseen: boolean;
};

type Seen = { isOnVero: boolean; isOnPreview: boolean; isHiddenByHand: boolean };

/**
 * The stage that a guest should be told, or `undefined` if nothing changes. On one screen, a guest who leaves the
 * canvas by a change of scene is not told: the next scene may need them.
 */
export const stageOf = (stage: string, isTwoScreen: boolean, seen: Seen): GuestStage | undefined => {
  if (seen.isOnVero) return stage === 'program' ? undefined : 'program';
  if (seen.isHiddenByHand) return stage === 'hidden' ? undefined : 'hidden';
  if (!isTwoScreen) return undefined;
  if (seen.isOnPreview) return stage === 'preview' ? undefined : 'preview';
  return stage === 'program' ? 'preview' : undefined;
};

/**
 * Tells guests where they are seen. Their tally follows the layers on Vero and Preview, once the service confirms it.
 */
export const createStages = (given: Given) => {
  const { store, ask, list, places, program, groups, userId, decisions, notices, addLog } = given;
  /** By relay id. Begins with the press that lets a guest in, before the service has answered. */
  const entering = new Map<string, Entry>();
  const awaitEntry = (relayId: string, { activeScene, system }: StudioState, isUnseen: boolean) =>
    entering.set(relayId, { sceneId: activeScene, system, letInAt: Date.now(), isUnseen });
  /** People who wait to be admitted. */
  const atTheDoor = new Set<string>();
  /**
   * Guests whom the operator has hidden and who do not know it yet: Vero still shows them, or the service did not
   * answer.
   */
  const hiddenByHand = new Set<string>();
  /** Guests for whom a decision is under way. Until it is done, their layers are no reason to change the tally. */
  const deciding = new Set<string>();
  const isTwoScreen = () => store.getState().studioScreenMode !== 'single';
  const isSeenAtOnce = () => isCanvasOnVero(store.getState());
  const isOnVero = (relayId: string) => isGuestShown(program.onAir.getState().composition, relayId);

  /**
   * Returns true once the service has confirmed it. A failure opens a dialog only if the operator asked for the change.
   */
  const requestStage = async (relay: RelayRecord, stage: GuestStage, isAsked: boolean): Promise<boolean> => {
    const { id, productionId = '', contributionId = '' } = relay;
    if (!contributionId) {
      list.patchRelay(id, { stage });
      return true;
    }
    // Another Studio leads the production and tells them. Here they are shown and hidden like any layer.
    if (!leadsProduction(store.getState())) return true;
    if (relay.tallyStatus === 'saving') {
      addLog(`[remote] ignored ${stage} for ${relay.name}: a contribution tally update is already pending.`);
      return false;
    }
    const before = relay.tallyError;
    // Hiding takes effect at once. Any other stage appears here only when the guest has been told.
    const isOff = stage === 'hidden';
    const tallyState = tallyForStage(stage);
    list.patchRelay(id, { tallyStatus: 'saving', tallyPendingStage: stage, ...(isOff && { stage }) });
    if (!before) addLog(`[remote] requesting ${stage} tally for ${guestNameOf(relay)}.`);
    try {
      const answer = await ask('setContributionTally', { productionId, contributionId, tallyState });
      list.confirm(id, answer, { tallyState }, () => ({
        stage,
        tallyState,
        enabled: !isOff,
        tallyStatus: 'idle',
        tallyPendingStage: undefined,
        tallyError: undefined,
        tallyConfirmedAt: performance.now(),
      }));
      addLog(`[remote] contribution tally confirmed as ${tallyState} for ${guestNameOf(relay)}.`);
      return true;
    } catch (failure) {
      const problem = wordsOf(failure, 'The guest could not be told where they are seen.');
      list.patchRelay(id, { tallyStatus: 'error', tallyPendingStage: undefined, tallyError: problem });
      if (problem !== before) addLog(`[remote] contribution tally update failed for ${guestNameOf(relay)}: ${problem}`);
      if (isAsked && !isQuiet(stage, list.find(id), problem))
        notices.showNoticeModal({
          title: 'Guest Stage Update Failed',
          text: isOff
            ? `${guestNameOf(relay)} is off air, but does not know it yet. ${problem}`
            : `${guestNameOf(relay)} was not moved to ${relayStageLabel(stage)}. ${problem}`,
        });
      return false;
    }
  };

  const refuseUnadmitted = ({ name, admissionStatus }: RelayRecord, stage: GuestStage) => {
    const text =
      admissionStatus === 'declined'
        ? 'This guest was declined.'
        : 'Approve this guest before moving them to Preview or Vero.';
    notices.showNoticeModal({ title: 'Guest Approval Required', text });
    addLog(`[remote] blocked ${stage} for ${name}: ${text}`);
  };

  const enter = (relay: RelayRecord) => {
    const entry = entering.get(relay.id);
    if (!entry) return;
    const { sceneId, system, letInAt, isUnseen } = entry;
    const kind = entryOf(store.getState(), relay.id, letInAt);
    // A newcomer waits until their camera is on: an empty tile helps nobody.
    if (kind === 'new' && relay.contributorVideoMuted && !relay.webinarRole) return;
    // The canvas now shows the other system (Studio or webinar).
    if (store.getState().system !== system) return;
    entering.delete(relay.id);
    // In a webinar, the stage places them.
    if (system === 'varbinar') return;
    if (hasAudience(store.getState()) && Date.now() - letInAt > ENTERS_WITHIN_MS) {
      addLog(`[remote] ${guestNameOf(relay)} has turned on their camera - off the canvas until shown.`);
      return;
    }
    if (isUnseen && isSeenAtOnce()) return;
    if (kind === 'new') places.enter(relay.id, sceneId);
    if (kind === 'back') places.bringBack(relay.id);
  };

  /**
   * For guests who are let in without a press here, by their link or at another Studio, and for all who are let in while
   * Vero is muted. They come to Preview, and start in the group Backstage.
   */
  const greet = (relay: RelayRecord) => {
    const state = store.getState();
    const { id, contributionId = '', ownerDevice = false, autoApproved } = relay;
    const wasWaiting = atTheDoor.delete(id);
    const isPressedHere = wasWaiting && entering.has(id);
    if (relay.webinarRole) return;
    if (isPressedHere && !isMasterSilent(state.channels)) return keepLinkGroup(groups, relay, userId);
    if (!autoApproved && !(wasWaiting && leadsProduction(state))) return;
    // Returns a group only the first time.
    const group = groups.welcome(guestBusId(contributionId), ownerDevice);
    if (!group && !wasWaiting) return;
    awaitEntry(id, state, true);
    if (!autoApproved || !group) return;
    const elsewhere = isSeenAtOnce() ? 'off the canvas until shown' : 'in Preview';
    const place = isGuestShown(state, id) ? 'on the stage' : elsewhere;
    addLog(`[remote] ${guestNameOf(relay)} came in on an auto-approve link - ${place}, heard in ${group.label}.`);
  };

  const isInside = (relay: RelayRecord | undefined): relay is RelayRecord =>
    Boolean(relay?.contributionId && isContributor(relay) && isAdmitted(relay) && !isGuestGone(relay));

  const follow = () => {
    for (const { id, admissionStatus } of store.getState().relays) if (admissionStatus === 'pending') atTheDoor.add(id);
    for (const arrived of store.getState().relays.filter(isInside)) {
      greet(arrived);
      enter(arrived);
    }
    for (const { id } of store.getState().relays) {
      // Look the relay up again: each request changes the list.
      const relay = list.find(id);
      if (!isInside(relay)) continue;
      if (deciding.has(id) || relay.tallyStatus === 'saving' || relay.tallyStatus === 'error') continue;
      const isOnPreview = isGuestShown(store.getState(), id);
      // Attendees who leave the spotlight count as hidden.
      const isHiddenByHand = hiddenByHand.has(id) || hasLeftStage(relay, store.getState());
      const seen = { isOnVero: isOnVero(id), isOnPreview, isHiddenByHand };
      if (isOnPreview || relay.tallyState === 'idle') hiddenByHand.delete(id);
      const stage = stageOf(relay.stage, isTwoScreen(), seen);
      if (stage) void requestStage(relay, stage, false);
      else if (relay.tallyError) list.patchRelay(id, { tallyError: undefined });
    }
  };

  const decide = async (relayId: string, work: () => Promise<void>) => {
    deciding.add(relayId);
    try {
      await work();
    } finally {
      deciding.delete(relayId);
      follow();
    }
  };

  /** Releases the host's own hold, and asks a guest who has turned their camera off to turn it on. */
  const bringCameraBack = (relay: RelayRecord) => {
    const isDark = relay.isCameraHeld || relay.remoteVideoMuted || relay.contributorVideoMuted;
    if (relay.contributionId && isDark) decisions.setRemoteContributionVideoMuted(relay.id, false).catch(() => {});
  };

  /** For the guest room. Hiding a guest also takes them off Vero at once; showing them puts them on the open canvas. */
  const setRelayStage = async (
    relayId: string,
    stage: GuestStage,
    { force = false }: { force?: boolean } = {},
  ): Promise<void> => {
    const relay = list.find(relayId);
    if (!relay) return;
    if (stage !== 'hidden' && !isAdmitted(relay)) return refuseUnadmitted(relay, stage);
    const isThere = relay.stage === stage && relay.tallyStatus !== 'error' && !force;
    const { activeScene } = store.getState();
    await decide(relayId, async () => {
      entering.delete(relayId);
      if (stage === 'hidden') {
        places.hide(relayId);
        hiddenByHand.add(relayId);
      }
      if (force) bringCameraBack(relay);
      if (!isThere && !(await requestStage(relay, stage, true))) return;
      if (stage !== 'hidden') places.bringBack(relayId, activeScene);
    });
  };

  /** For the eye button of a layer. With two screens, a hidden layer stays on Vero until the next TAKE. */
  const toggleRemoteSource = async (layerId: string): Promise<void> => {
    const layer = store.getState().remoteSources.find(({ id }) => id === layerId);
    const relay = layer && list.find(layer.relayId ?? '');
    if (!layer) return;
    const visible = !layer.visible;
    const toggle = () =>
      store.update((state) => ({
        ...state,
        remoteSources: state.remoteSources.map((one) =>
          one.id === layerId ? { ...one, visible, isHiddenByHand: visible ? undefined : true } : one,
        ),
      }));
    if (!relay) {
      const { relayId = '' } = layer;
      if (!visible) return toggle();
      // For a minute after their line has failed, they have their place.
      if (list.findAbsent(relayId)) {
        places.bringBack(relayId);
        return toggle();
      }
      const text = isScreenRelayId(relayId)
        ? 'It appears where it was when the guest shares a screen again.'
        : 'If they come back and you approve them, they appear where they were.';
      return notices.showNoticeModal({ title: `${layer.name} is not here`, text });
    }
    if (visible && relay.contributionId && relay.admissionStatus === 'pending') return letIn(relay.id);
    await decide(relay.id, async () => {
      entering.delete(relay.id);
      if (visible) places.bringBack(relay.id);
      toggle();
      if (visible) bringCameraBack(relay);
      if (!visible && isGuestShown(store.getState(), relay.id)) return;
      if (!visible && isOnVero(relay.id)) return void hiddenByHand.add(relay.id);
      const shown = isTwoScreen() && !isOnVero(relay.id) ? 'preview' : 'program';
      const stage = visible ? shown : 'hidden';
      if (relay.stage !== stage) await requestStage(list.find(relay.id) ?? relay, stage, true);
    });
  };

  /** Guests appear on the canvas that was open when the operator admitted them. */
  const letIn = async (
    relayId: string,
    status: 'approved' | 'declined' = 'approved',
    declineFor?: 'webinar',
  ): Promise<void> => {
    if (status === 'approved') awaitEntry(relayId, store.getState(), false);
    try {
      await decisions.setGuestAdmission(relayId, status, declineFor);
    } catch (failure) {
      entering.delete(relayId);
      throw failure;
    }
    follow();
  };

  /** Somebody who was let in a moment ago must not appear after all, even if the service refuses to remove them. */
  const remove = (relayId: string): Promise<void> => {
    entering.delete(relayId);
    return decisions.revokeRemoteCameraSlot(relayId);
  };

  /** Undoes all that the host has closed for a guest: for a webinar, where it happens in one press. */
  const openAll = async (relayId: string): Promise<void> => {
    const relay = list.find(relayId);
    if (!relay) return;
    places.bringBack(relayId, store.getState().activeScene);
    groups.followGroup(guestBusId(relay.contributionId ?? ''));
    bringCameraBack(relay);
    const isMutedHere = store.getState().channels[relay.audioChannelName ?? '']?.muted === true;
    if (relay.remoteAudioMuted || isMutedHere) await decisions.setRemoteContributionAudioMuted(relayId, false);
  };

  const stops = [
    watchFields(store, ['relays', 'remoteSources', 'studioScreenMode', 'remoteProduction'], follow),
    program.onAir.subscribe(follow),
  ];
  follow();

  return {
    actions: { setRelayStage, toggleRemoteSource, setGuestAdmission: letIn, revokeRemoteCameraSlot: remove, openAll },
    dispose: () => {
      for (const stop of stops) stop();
    },
  };
};
