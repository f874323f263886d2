/*
 * Translates a press of an area's action into a usage event, or into nothing. A press without an
 * answer is looked up among the wishes, one with an answer among the results. The entry found
 * there gets the answer, the state before and after, and the arguments of the action, and decides
 * from them whether there is something to report. Entries are typed against the actions of their
 * area, but the lookup itself goes by plain strings.
 */
import type { ParticipantChange } from '../../../bridge/guests/production';
import { useBroadcast } from '../broadcast';
import { useCapture } from '../capture';
import { useChat } from '../chat';
import { type CanvasSource, type DrawnOverlayKey, ownCameraOf } from '../composition';
import { useContributor } from '../contributor';
import { useDestinations } from '../destinations';
import { useGuests } from '../guests';
import { useMedia } from '../media';
import { useProgram } from '../program';
import { useProjects } from '../projects';
import { useRecording } from '../recording';
import { type Area, isBroadcasting, type Press, type StudioState, useSettingsDialog } from '../runtime';
import { useCanvas } from '../scenes';
import { MASTER_CHANNEL, useSound } from '../sound';
import { useWebinar } from '../webinar';
import { useStudioWindows } from '../workspace';
import type { SourceKind, UsageHappening } from './events';
import { platformOf } from './platforms';

/**
 * Things that a press removes can only be found in `before`, and its outcome only in `after`. For
 * a wish the answer is `undefined`.
 */
type Pressed<Answer> = { answer: Answer; before: StudioState; after: StudioState };
/**
 * An entry gets the arguments of its own action and the awaited answer. Entries are optional, and
 * an action without one is never reported.
 */
type Meanings<Actions> = {
  /**
   * `false` is allowed as a result so that an entry can be written as a condition followed by `&&`
   * and the event.
   */
  [Action in keyof Actions]?: Actions[Action] extends (...given: infer Given) => infer Answer
    ? (pressed: Pressed<Awaited<Answer>>, ...given: Given) => UsageHappening | false | undefined
    : never;
};
/**
 * The form without the types of a particular action, needed because one map holds the entries of
 * many areas.
 */
type Meaning = (pressed: Pressed<unknown>, ...given: readonly unknown[]) => UsageHappening | false | undefined;

/**
 * Checks the entries against the area's actions first and only then widens them. Written directly
 * into the map, they would lose that check.
 */
const at = <Actions extends object>(area: Area<{ actions: Actions }>, meanings: Meanings<Actions>) =>
  [area.areaName, meanings as Record<string, Meaning>] as const;

/**
 * Returns the same object for each press, so whoever receives it must not change it.
 */
const always = (happening: UsageHappening) => () => happening;
const removed = (kind: SourceKind) => always({ name: 'source.removed', props: { kind } });

type List = 'cameraSources' | 'screenShares' | 'imageLayers' | 'mediaSources' | 'webSources' | 'textSources';
/**
 * The lists have different element types. The cast reduces them to the fields that are needed
 * here.
 */
const find = (state: StudioState, list: List | 'remoteSources', id: string) =>
  (state[list] as CanvasSource[]).find((source) => source.id === id);

/**
 * Reads the state after the press, so `on` is the new position. A source that is no longer in the
 * list gives no event.
 */
const toggled =
  (kind: SourceKind, list: List | 'remoteSources') =>
  ({ after }: Pressed<unknown>, id: string): UsageHappening | undefined => {
    const source = find(after, list, id);
    // A missing flag counts as on. `{ visible: true }` without `enabled` is on, while `false` in
    // either field is off.
    const on = source?.visible !== false && source?.enabled !== false;
    return source && { name: 'source.toggled', props: { kind, on } };
  };

/**
 * An id that is not in the given state counts as "video", so the caller must pass a state that
 * still has the source.
 */
const mediaKind = (state: StudioState, id: string) =>
  state.mediaSources.find((source) => source.id === id)?.kind ?? 'video';

/**
 * Only the logo has a key that differs from its kind. The other keys are sent as they are.
 */
const overlayKind = (key: DrawnOverlayKey) => (key === 'logoOverlay' ? 'logo' : key);

const destinationOf = ({ destinations }: StudioState, id: string) => destinations.find((one) => one.id === id);
/**
 * Compares ids instead of trusting the press. With "a" before and "a" and "b" after, "b" is
 * reported. If nothing was added, there is no event.
 */
const destinationAdded = ({ before, after }: Pressed<unknown>): UsageHappening | undefined => {
  const added = after.destinations.find(({ id }) => !destinationOf(before, id));
  return added && { name: 'destination.added', props: { platform: platformOf(added) } };
};

const participantChanged = (props: ParticipantChange) => always({ name: 'webinar.participantChanged', props });
/** Counts the webinar links that anybody may use. */
const countLinks = ({ relays }: StudioState) => relays.filter((relay) => relay.inviteWebinarRole).length;

/** Presses that count at once, even if the action fails. */
const WISHES = new Map([
  at(useBroadcast, {
    // The state before tells what the operator asked for: a press during a broadcast is a request
    // to stop.
    toggleVero: ({ before }) => ({ name: isBroadcasting(before) ? 'vero.stopRequested' : 'vero.requested', props: {} }),
    endVero: always({ name: 'vero.stopRequested', props: {} }),
    restartBroadcast: always({ name: 'vero.restarted', props: {} }),
  }),
  at(useContributor, {
    startProductionContribution: always({ name: 'guest.joinStarted', props: { output: 'program' } }),
    disconnectProductionContribution: always({ name: 'guest.left', props: {} }),
  }),
]);

/** Presses that count by their result. A press without an effect is no event. */
const RESULTS = new Map([
  at(useCapture, {
    // Closing passes `false`, which is no event.
    setDeviceSetupOpen: (_, isOpen) => isOpen && { name: 'deviceSetup.opened', props: {} },
  }),
  at(useCanvas, {
    removeCamera: removed('camera'),
    removeScreenShareSource: removed('screenShare'),
    removeImageLayer: removed('image'),
    removeWebSource: removed('webOverlay'),
    removeTextSource: removed('text'),
    // Must look in the state before. Afterwards the source is gone, and an image or audio file
    // would count as "video".
    removeMediaSource: ({ before }, id) => ({ name: 'source.removed', props: { kind: mediaKind(before, id) } }),
    toggleCamera: toggled('camera', 'cameraSources'),
    toggleScreenShareVisibility: toggled('screenShare', 'screenShares'),
    toggleImageLayer: toggled('image', 'imageLayers'),
    toggleImageLayerVisibility: toggled('image', 'imageLayers'),
    toggleWebSource: toggled('webOverlay', 'webSources'),
    toggleTextSource: toggled('text', 'textSources'),
    removeSource: (_, key) => ({ name: 'source.removed', props: { kind: overlayKind(key) } }),
    // An overlay that is missing from the state counts as off here, unlike a source without flags
    // in `toggled`.
    toggleSourceVisibility: ({ after }, key) => ({
      name: 'source.toggled',
      props: { kind: overlayKind(key), on: after.sources[key]?.visible === true },
    }),
    // The action receives the whole list of filters, so an addition has to be found by comparison.
    setSourceFilters: ({ before }, { kind, id }, filters) => {
      const list = kind === 'camera' ? before.cameraSources : before.mediaSources;
      const known = list.find((source) => source.id === id)?.filters ?? [];
      // With filter 1 known and filters 1 and 2 given, filter 2 is reported. Changing or removing
      // a filter brings no new id and so no event. Of several new ones, only the first counts.
      const added = filters.find((filter) => !known.some((one) => one.id === filter.id));
      return added && { name: 'filter.added', props: { filter: added.kind, target: kind } };
    },
    addDrawingStroke: always({ name: 'drawing.stroke', props: {} }),
    clearDrawing: always({ name: 'drawing.cleared', props: {} }),
    // The answer is false if there was nothing to undo.
    undoCanvas: ({ answer }) => answer && { name: 'canvas.undo', props: {} },
    redoCanvas: ({ answer }) => answer && { name: 'canvas.redo', props: {} },
  }),
  at(useMedia, {
    // The kind depends on the source, so the entry for the toggle is made anew for each press.
    toggleMediaSource: (pressed, id) => toggled(mediaKind(pressed.after, id), 'mediaSources')(pressed, id),
  }),
  at(useProgram, {
    // The press alone does not prove a take. Only a changed epoch does.
    takeProgram: ({ before, after }, type = 'cut') =>
      before.programTakeEpoch !== after.programTakeEpoch && { name: 'program.take', props: { type } },
    // Choosing the mode that is already set is no event. The mode "studio" is reported as
    // "twoScreens".
    setStudioScreenMode: ({ before }, mode) =>
      before.studioScreenMode !== mode && {
        name: 'mode.switched',
        props: { mode: mode === 'studio' ? 'twoScreens' : 'single' },
      },
    setVeroSync: ({ before }, on) => before.veroSync !== on && { name: 'program.autoMode', props: { on } },
  }),
  at(useSound, {
    // The same action also changes other settings of a channel, such as its gain. Those leave
    // `muted` undefined and are no event.
    updateChannel: ({ before, after }, name, { muted }) => {
      const isChanged = muted !== undefined && before.channels[name]?.muted !== muted;
      // The master may have no entry among the channels, so its name decides the type then.
      const type = after.channels[name]?.type ?? (name === MASTER_CHANNEL ? 'master' : 'channel');
      return isChanged && { name: 'audio.muteToggled', props: { muted, type: type.slice(0, 30) } };
    },
    // "Host.exe" is reported as "Host". A name with nothing left becomes null.
    addDawAudioSource: ({ answer }, { hostProcessName }) =>
      answer && {
        name: 'source.added',
        props: { kind: 'dawAudio', hostApp: hostProcessName.replace(/\.exe$/i, '').slice(0, 40) || null },
      },
  }),
  at(useRecording, {
    // Counts only the step from unavailable to available, so starting a buffer that already runs
    // is no event.
    startReplayBuffer: ({ before, after }) =>
      !before.replayAvailable && after.replayAvailable && { name: 'replay.started', props: {} },
    saveReplayClip: ({ answer }) => answer && { name: 'replay.saved', props: {} },
    captureSnapshot: ({ answer }) => answer && { name: 'snapshot.captured', props: {} },
  }),
  at(useDestinations, {
    addRtmpDestination: destinationAdded,
    addPlatformDestination: destinationAdded,
    addSavedRtmpDestination: destinationAdded,
    // The destination is looked up in the state before, because its platform cannot be read once
    // it is removed.
    removeDestination: ({ before }, id) => ({
      name: 'destination.removed',
      props: { platform: platformOf(destinationOf(before, id)) },
    }),
    // An id unknown in both states compares `undefined` with `undefined`, which is no change and
    // no event.
    toggleDestination: ({ before, after }, id) => {
      const destination = destinationOf(after, id);
      const isChanged = destination?.enabled !== destinationOf(before, id)?.enabled;
      return (
        isChanged && {
          name: 'destination.toggled',
          props: { platform: platformOf(destination), on: destination?.enabled === true },
        }
      );
    },
    openBroadcastHub: (_, platform) => ({ name: 'broadcastHub.opened', props: { platform: platform ?? null } }),
  }),
  at(useBroadcast, {
    applyVeroDestinationChanges: always({ name: 'destination.veroChanged', props: {} }),
  }),
  at(useChat, {
    showInPicture: (_, isWanted) => ({
      name: isWanted ? 'source.added' : 'source.removed',
      props: { kind: 'chatBox' },
    }),
    // The answer is an object and so counts as true even after a failure. Its `ok` has to be
    // tested. The text of the message is not passed on.
    sendChatMessage: ({ answer }) => answer.ok && { name: 'comment.sent', props: {} },
    sendBackstageMessage: always({ name: 'backstage.messageSent', props: {} }),
  }),
  at(useGuests, {
    removeRemoteSource: removed('guest'),
    toggleRemoteSource: toggled('guest', 'remoteSources'),
    // May be pressed without arguments, hence the default object. The invitee is reduced to yes or
    // no: `{ invitee: 'ana' }` gives the role "guest" with `named` true.
    createRemoteCameraSlot: ({ answer }, { role = 'guest', autoApprove = false, invitee } = {}) =>
      answer && {
        name: 'guest.invited',
        props: { role, autoApprove, named: Boolean(invitee) },
      },
    // A missing status means approval. The relay is skipped and not reported.
    setGuestAdmission: (_, _relay, status = 'approved') => ({ name: 'guest.admission', props: { status } }),
    revokeRemoteCameraSlot: always({ name: 'guest.removed', props: {} }),
    endRemoteProduction: always({ name: 'guest.productionEnded', props: {} }),
    lowerWebinarHands: always({ name: 'webinar.handsLowered', props: {} }),
    answerShareRequest: (_, _person, answerShare) => ({ name: 'webinar.participantChanged', props: { answerShare } }),
    addObsRtmpRelayToPreview: ({ answer }) => answer && { name: 'source.added', props: { kind: 'externalRtmp' } },
  }),
  at(useWebinar, {
    // The link is created once. Copying it again is no new invitation.
    copyInvite: ({ before, after }) =>
      countLinks(after) > countLinks(before) && {
        name: 'webinar.invited',
        props: { role: 'attendee', autoApprove: false, named: false },
      },
    // With no camera before the press, a new one is left to the watcher of sources, which reports
    // it as added. Counting it here too would report one press twice.
    toggleHostCamera: ({ before, after }) => {
      const on = ownCameraOf(after) !== undefined;
      const isChanged = before.cameraSources.length > 0 && on !== (ownCameraOf(before) !== undefined);
      return isChanged && { name: 'source.toggled', props: { kind: 'camera', on } };
    },
    bringOnStage: participantChanged({ role: 'speaker' }),
    moveToAttendees: participantChanged({ role: 'attendee', closeMic: true }),
    makeCohost: participantChanged({ role: 'cohost' }),
    // Only the permission is reported, not the person it was given to.
    allowShare: (_, _person, canShare) => ({ name: 'webinar.participantChanged', props: { canShare } }),
    mute: participantChanged({ closeMic: true }),
    muteAll: participantChanged({ closeMic: true }),
    askToUnmute: participantChanged({ canUnmute: true, askMic: true }),
    askCamera: participantChanged({ canCamera: true, askCamera: true }),
    admit: always({ name: 'guest.admission', props: { status: 'approved' } }),
    // Counts once, however many were waiting.
    admitAll: always({ name: 'guest.admission', props: { status: 'approved' } }),
    deny: always({ name: 'guest.admission', props: { status: 'declined' } }),
    denyForWebinar: always({ name: 'guest.admission', props: { status: 'declined' } }),
    removePerson: always({ name: 'guest.removed', props: {} }),
  }),
  at(useContributor, {
    openContributionJoin: always({ name: 'joinProduction.opened', props: {} }),
  }),
  at(useProjects, { loadPreset: ({ answer }) => answer && { name: 'preset.loaded', props: {} } }),
  at(useSettingsDialog, {
    // Opening the settings without a section is reported as "default".
    openSettings: (_, section = 'default') => ({ name: 'settings.opened', props: { section: section.slice(0, 30) } }),
  }),
  at(useStudioWindows, {
    setProgramMonitorOpen: (_, isOpen) => isOpen && { name: 'programMonitor.opened', props: {} },
  }),
]);

export const meaningOf = (
  { areaName, action, given, answered, before }: Press,
  after: StudioState,
): UsageHappening | undefined => {
  // The presence of `answered` chooses the table, not the value inside it, so an action that
  // returns nothing still finds its result entry. An action listed in both tables would count
  // twice if it is heard before and after it runs.
  const meaning = (answered ? RESULTS : WISHES).get(areaName)?.[action];
  // Entries may return false or another empty value from their conditions. All of these become
  // `undefined`, so the caller has one sign for no event.
  return meaning?.({ answer: answered?.answer, before, after }, ...given) || undefined;
};
