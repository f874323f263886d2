/*
 * Words the questions that stand before a loss, and finds out what a selected source is and how it
 * is removed. A question is made from the subject and the present state, and the sentences about
 * guests serve both the end of a broadcast and leaving the Studio. For a source, the text and the
 * function that removes it come from the same look-up, so they cannot speak of different things.
 * Nothing is changed by asking: the actions are handed in only when the removal is carried out.
 */
import { readStudioCapabilities } from '../../../config/studioCapabilities';
import { isSceneBlank, OVERLAY_NAMES } from '../../composition';
import { OVERLAY_KEYS } from '../../drawing';
import { type Guests, isWebinarOpen, outlivesBroadcast } from '../../guests';
import {
  findRtmpInput,
  guestNameOf,
  isContributor,
  isGuestGone,
  isOpenInvite,
  isScreenRelayId,
  isSharedScreen,
  type RelayRecord,
  remoteLayerId,
} from '../../remote';
import {
  isBroadcasting,
  isCanvasOnVero,
  isContributing,
  isHoldingWebinar,
  type StudioState,
  whatGoesOn,
} from '../../runtime';
import { type CanvasActions, type SourceKind, sceneAfterDeletion, waitingScenes } from '../../scenes';
import type { Confirmation } from '../../selection';
import { type LastLayer, WHAT_ENDS } from '../../sources';

export type Question = { title: string; text: string; acceptText: string; declineText: string };

/** Another Studio of the account may have guests, links or a webinar of its own, which stay. */
const guestsLost = (state: StudioState): string => {
  // If the guests stay after the broadcast, nothing is lost. The empty text lets callers insert
  // the result without a test.
  if (outlivesBroadcast(state)) return '';
  // A webinar that is still open at this point is held by another Studio. Its people have a
  // `webinarRole` and are left out of the count, as they do not go home when this broadcast ends.
  const isElsewhere = isWebinarOpen(state);
  // Counts people, not connections: a shared screen comes from a guest who has a relay already, a
  // device of the owner is no guest, and somebody who has gone cannot leave.
  const guests = state.relays.filter(
    (relay) =>
      isContributor(relay) &&
      relay.contributionId &&
      !(isElsewhere && relay.webinarRole) &&
      !isSharedScreen(relay) &&
      !relay.ownerDevice &&
      !isGuestGone(relay),
  );
  // 2 guests give “Your 2 guests leave” and 1 gives “Your guest leaves”. With none the value is
  // false, which is dropped when the parts are joined.
  const several = guests.length > 1 ? `Your ${guests.length} guests leave` : guests.length > 0 && 'Your guest leaves';
  // Compared with `false` on purpose: a missing production or an unset `isLeading` counts as
  // leading. Only a Studio that does not lead gets the wording without a number.
  const isShared = state.remoteProduction?.isLeading === false;
  const leaving = isShared && guests.length > 0 ? 'Guests whom you have let in here leave' : several;
  // The links of another Studio are not known here.
  const isOwnLink = (relay: RelayRecord) => isOpenInvite(relay) && Boolean(relay.inviteUrl);
  const closing = state.relays.some(isOwnLink) && 'links that you have given out stop working';
  const lost = [leaving, closing].filter(Boolean).join(', and ');
  // The capital is set after joining, because either part can come first: a link alone gives “
  // Links that you have given out stop working.” The space in front belongs to the result, and
  // callers rely on it. An empty `lost` stays empty, without space or full stop.
  return lost && ` ${lost.charAt(0).toUpperCase()}${lost.slice(1)}.`;
};

const endVeroConfirmation = (state: StudioState): Question => {
  const { veroSource } = state;
  // The origin of the broadcast decides what ending means. A phone's broadcast is only
  // disconnected from, so this case must return before the texts that promise an end on every
  // destination.
  if (veroSource === 'remote')
    return {
      title: "Disconnect from your phone's broadcast?",
      text: `Only ${readStudioCapabilities().label} disconnects. Your phone goes on broadcasting.`,
      acceptText: 'Disconnect',
      declineText: 'Stay connected',
    };
  if (veroSource === 'external')
    return {
      title: 'End OBS broadcast?',
      text: 'This ends the OBS broadcast on every destination and closes its RTMP input.',
      acceptText: 'End OBS Broadcast',
      declineText: 'Keep Vero',
    };
  // The only one of the three texts that names guests. `guestsLost` brings its own space, and
  // `trim` removes the one at the end if nothing goes on.
  return {
    title: 'End Studio broadcast?',
    text: `This ends your broadcast on every destination.${guestsLost(state)} ${whatGoesOn(state, 'broadcast')}`.trim(),
    acceptText: 'End Vero',
    declineText: 'Keep Vero',
  };
};

/** The operator may take the disk along, or believe that the film is complete. */
export const savedLater = ({ isRecordingLocal, recordingsToSave }: StudioState): string =>
  isRecordingLocal || recordingsToSave > 0
    ? 'A long recording is finished later, at the latest when Studio starts again. Leave its disk connected until then.'
    : '';

/** What the operator finds again after signing out. */
export const whatStays = (): string =>
  readStudioCapabilities().runtime === 'desktop'
    ? 'Your scenes, scripts and recordings stay on this computer.'
    : 'Your scenes and scripts stay in this browser.';

/** What ends if the operator leaves the Studio; empty if nothing does. */
export const endedByLeaving = (state: StudioState): string => {
  // An entry is false unless that thing is under way. What remains is joined, for example to “your
  // broadcast on every destination and the local recording”.
  const ended = [
    isBroadcasting(state) && 'your broadcast on every destination',
    isHoldingWebinar(state) && 'the webinar for everybody in it',
    isContributing(state) && 'your part in the production that you have joined',
    state.isRecordingLocal && 'the local recording',
  ].filter(Boolean);
  if (ended.length === 0) return '';
  // Guests are named only if a broadcast ends too; stopping just a recording adds no sentence
  // about them.
  const lost = isBroadcasting(state) ? guestsLost(state) : '';
  const link = isHoldingWebinar(state) ? " The webinar's link works again when you open it." : '';
  return `This ends ${ended.join(' and ')}.${lost}${link}`;
};

/** `undoable`: undo brings back only what the production stores. It cannot open a device. */
const REMOVABLE = {
  camera: { list: 'cameraSources', action: 'removeCamera', undoable: false },
  screen: { list: 'screenShares', action: 'removeScreenShareSource', undoable: false },
  media: { list: 'mediaSources', action: 'removeMediaSource', undoable: false },
  web: { list: 'webSources', action: 'removeWebSource', undoable: false },
  text: { list: 'textSources', action: 'removeTextSource', undoable: true },
  image: { list: 'imageLayers', action: 'removeImageLayer', undoable: true },
} as const satisfies Record<Exclude<SourceKind, 'remote' | 'overlay'>, object>;

/**
 * Passed in at the removal and not at the look-up, so a question can be worded from the state
 * alone.
 */
type Removers = {
  canvas: CanvasActions;
  guests: Pick<Guests['actions'], 'removeRemoteSource' | 'revokeRemoteCameraSlot'>;
};
type DeletableSource = {
  name: string;
  undoable: boolean;
  /** Deleting the last layer of a guest or an encoder also removes the guest or the input. */
  ends?: LastLayer | false;
  /** May fail if the server refuses. */
  remove: (removers: Removers) => unknown;
};

const deletableGuestOf = (
  { remoteSources, relays }: StudioState,
  selectionKey: string,
): DeletableSource | undefined => {
  const layer = remoteSources.find(({ id }) => selectionKey === `remote:${id}`);
  // Somebody who waits at the door has a row in Sources, but no layer yet.
  const waiting = relays.find(({ id }) => selectionKey === `remote:${remoteLayerId(id)}`);
  const guest = layer ?? (waiting && { id: '', name: guestNameOf(waiting), relayId: waiting.id });
  if (!guest) return undefined;
  const { id, name, relayId = '' } = guest;
  // Without an encoder the left side is undefined, which cannot equal `relayId`, as that falls
  // back to a string.
  const isEncoder = findRtmpInput(relays)?.id === relayId;
  // True if no other layer comes from the same relay. With two layers of one relay, deleting the
  // first gives false and deleting the second gives true. It is also true for somebody at the
  // door, whose relay has no layer.
  const isLast = !remoteSources.some((other) => other.relayId === relayId && other.id !== id);
  // A shared screen sets `ends` to false even as the last layer of its relay, because the guest
  // who shares it stays. The question then speaks of undo instead of a guest who leaves.
  return {
    name,
    undoable: false,
    ends: isLast && !isScreenRelayId(relayId) && (isEncoder ? 'input' : 'guest'),
    // The last layer is removed by revoking its relay, which also holds for a shared screen. As
    // long as other layers remain, only this one goes and the connection is kept.
    remove: ({ guests }) => (isLast ? guests.revokeRemoteCameraSlot(relayId) : guests.removeRemoteSource(id)),
  };
};

/**
 * Looks through the Studio's own sources, then the overlays, then the guests. Undefined means that
 * the key belongs to nothing that can be deleted now, which closes a question and stops a cut.
 */
export const deletableSourceOf = (state: StudioState, selectionKey: string): DeletableSource | undefined => {
  for (const [kind, { list, action, undoable }] of Object.entries(REMOVABLE)) {
    // Kind and id are compared together, as ids may repeat between lists: with a camera 'a' and an
    // image 'a', the key 'image:a' finds the image.
    const source = state[list].find(({ id }) => selectionKey === `${kind}:${id}`);
    // `action` is the name of the canvas method that removes this kind by its id. A source with an
    // empty name is called “Image” in the question.
    if (source) return { name: source.name || 'Image', undoable, remove: ({ canvas }) => canvas[action](source.id) };
  }
  // An overlay has an entry in the state even when it is not in use, so it counts only while it is
  // enabled. Whether it is visible does not matter.
  const overlay = OVERLAY_KEYS.find((key) => selectionKey === `overlay:${key}` && state.sources[key]?.enabled);
  if (overlay)
    return { name: OVERLAY_NAMES[overlay], undoable: true, remove: ({ canvas }) => canvas.removeSource(overlay) };
  return deletableGuestOf(state, selectionKey);
};

/** What viewers see after the deletion of the scene that is on Vero. */
const veroAfterDeletion = (state: StudioState, sceneId: string, takenId: string): string => {
  if (sceneId !== takenId) return '';
  if (!isCanvasOnVero(state)) return ' Vero shows it until the next TAKE.';
  // Viewers get another scene only if the deleted one is also open on the canvas. With scenes a
  // and b, and a both open and on Vero, the next is b, and the text says “Vero then shows “b””. If
  // there is no next scene, nothing is added.
  const next = sceneId === state.activeScene && sceneAfterDeletion(state.scenes, sceneId, takenId);
  return next ? ` Vero then shows “${next.name || 'Untitled'}”.` : '';
};

/**
 * The text of a question; undefined if its subject is gone. It is read again while the question is open. `takenId` is
 * the scene on Vero.
 */
export const questionOf = (confirmation: Confirmation, state: StudioState, takenId: string): Question | undefined => {
  switch (confirmation.about) {
    case 'end-vero':
      if (!isBroadcasting(state)) return undefined;
      return endVeroConfirmation(state);
    case 'source': {
      const source = deletableSourceOf(state, confirmation.selectionKey);
      if (!source) return undefined;
      const { isCut } = confirmation;
      // These two sentences are used only if nothing else ends with the source. For the last layer
      // of a guest or an encoder, `WHAT_ENDS` takes their place, also in a cut.
      const undo = source.undoable ? 'Undo brings it back.' : 'Undo cannot bring it back.';
      const paste = isCut ? ' Paste adds it again.' : '';
      return {
        title: isCut ? 'Cut source?' : 'Delete source?',
        text: `“${source.name}” will be deleted from the canvas. ${source.ends ? WHAT_ENDS[source.ends] : undo + paste}`,
        acceptText: isCut ? 'Cut' : 'Delete',
        declineText: 'Keep',
      };
    }
    case 'scene': {
      const { sceneId } = confirmation;
      const name = state.scenes.find(({ id }) => id === sceneId)?.name || 'Untitled';
      return {
        title: 'Delete scene?',
        text: `The scene “${name}” will be deleted from this production.${veroAfterDeletion(state, sceneId, takenId)} This cannot be undone.`,
        acceptText: 'Delete scene',
        declineText: 'Keep scene',
      };
    }
    case 'all-scenes': {
      const scenes = state.scenes.length === 1 ? 'The scene' : `All ${state.scenes.length} scenes`;
      // Everything is lost only if the canvas is blank while other scenes wait. With a, b and c,
      // and c open and empty, nothing stays; with a camera on the open canvas, that canvas
      // survives the deletion.
      const losesAll = isSceneBlank(state) && waitingScenes(state).length > 0;
      const left = losesAll ? 'The open scene is empty, so nothing of them stays.' : 'Your canvas stays as it is.';
      return {
        title: 'Delete all scenes?',
        text: `${scenes} in this production will be deleted. ${left} This cannot be undone.`,
        acceptText: 'Delete all',
        declineText: 'Keep scenes',
      };
    }
  }
};
