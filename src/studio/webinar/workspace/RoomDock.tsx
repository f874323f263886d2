/*
 * Draws the host's control panel for a webinar: a line of head counts, the row of keys, and the
 * buttons for going live and for getting out. It holds no state of its own: the small components
 * read the studio, talk and settings stores through hooks and pass each press on to actions from
 * elsewhere. What a key shows therefore changes only once a store has changed.
 */
import {
  Circle,
  CircleQuestionMark,
  Hand,
  Layers,
  MessageSquare,
  Mic,
  MicOff,
  MonitorUp,
  SmilePlus,
  Square,
  Users,
  Video,
  VideoOff,
} from 'lucide-react';
import { type MouseEvent, useId } from 'react';
import { readStudioCapabilities } from '../../../config/studioCapabilities';
import { useStore } from '../../../store';
import { Button, ElapsedClock, useMenu, usePopover } from '../../../ui';
import { asBegun, GoVeroButton, sentTitle } from '../../broadcast';
import { useCapture } from '../../capture';
import { hasSelectedTarget, hubDestinationName } from '../../destinations';
import { isWebinarOpen } from '../../guests';
import { phaseOf, useRecording } from '../../recording';
import { isBroadcasting, isHoldingWebinar, type StudioState, useStudio, useStudioStore } from '../../runtime';
import { useCanvas } from '../../scenes';
import { useStudioUi } from '../../selection';
import { SoundAlert } from '../../sound';
import { useSourceDialogs } from '../../sources';
import { switchBlockerOf } from '../../systems';
import { roomReactionRows } from '../chat/roomTalk';
import { countOpenQuestions, useUnreadTalk } from '../chat/talkCounts';
import { useWebinar } from '../createWebinar';
import { useHost } from '../people/useHost';
import { usePeople } from '../people/usePeople';
import { isBeforeItsTime, OPENS_ROOM } from '../room/createRoom';
import { DockKey } from './DockKey';
import { latestShare } from './latestShare';

/**
 * The icon shows how things are, while the word says what a press will do: an open microphone has
 * the `Mic` icon and reads "Mute". A key is lit while its device is off.
 */
const OwnDevices = () => {
  const { isMicOn, isCameraOn, micLabel, cameraLabel, toggleMic, toggleCamera } = useHost();
  return (
    <>
      <DockKey icon={isMicOn ? Mic : MicOff} isLit={!isMicOn} data-tip={micLabel} onClick={toggleMic}>
        {isMicOn ? 'Mute' : 'Unmute'}
      </DockKey>
      <DockKey icon={isCameraOn ? Video : VideoOff} isLit={!isCameraOn} data-tip={cameraLabel} onClick={toggleCamera}>
        {isCameraOn ? 'Stop camera' : 'Start camera'}
      </DockKey>
    </>
  );
};

const ShareKey = () => {
  const store = useStudioStore();
  const { beginRelink, openScreenSourcePicker } = useCapture().actions;
  const { getScreenShareStream, toggleScreenShareVisibility } = useCanvas().actions;
  const { showNewScreen } = useWebinar().actions;
  // Used for drawing: it decides whether "Hide last screen" can be chosen.
  const last = useStudio(({ screenShares }) => latestShare(screenShares, getScreenShareStream));
  // Reads the store at the moment of the press, so that `replace` and `press` do not act on the
  // value of an earlier drawing.
  const shared = () => latestShare(store.getState().screenShares, getScreenShareStream);
  const share = () => void openScreenSourcePicker('screenShare');
  const replace = async () => {
    const { id: slotId, visible } = shared() ?? {};
    // In the place of a hidden screen, the new one would be hidden, too.
    if (!slotId || !visible) return share();
    // Kept for comparison: a different stream in the same slot after the picker is how `replace`
    // knows that the new screen has arrived.
    const before = getScreenShareStream(slotId);
    // Names the slot before the picker opens, as the picker itself is told only the kind of
    // source.
    beginRelink({ kind: 'screen', slotId, replace: true });
    await openScreenSourcePicker('screenShare');
    // In a browser, the new screen is there by now. Else the Studio's own picker is open, which shows it later.
    if (getScreenShareStream(slotId) !== before) showNewScreen();
  };
  const { buttonProps, menu } = useMenu('Share', [
    { label: 'Replace last screen', onSelect: () => void replace() },
    { label: 'Add another screen', onSelect: share },
    {
      label: 'Hide last screen',
      isDisabled: !last?.visible,
      // An item without a screen is disabled already; the check also satisfies the type, as `last`
      // may be undefined.
      onSelect: () => last && toggleScreenShareVisibility(last.id),
    },
  ]);
  // With nothing shared there is nothing to replace or hide, so the picker opens without the menu.
  // The key sets this after spreading `buttonProps`, or the menu's own handler would win.
  const press = (event: MouseEvent) => (shared() ? buttonProps.onClick(event) : share());
  return (
    <>
      <DockKey icon={MonitorUp} {...buttonProps} onClick={press}>
        Share
      </DockKey>
      {menu}
    </>
  );
};

/**
 * Reactions without a count keep their place and are only marked with `data-rests`. Screen readers
 * skip the emoji and read the label with its number instead.
 */
const Reactions = () => {
  const counts = useStore(useWebinar().talk, ({ reactionCounts }) => reactionCounts);
  return (
    <>
      <p className="legend">Last minute</p>
      <ul className="room-reactions">
        {roomReactionRows(counts).map(({ name, emoji, label, count }) => (
          <li key={name} data-tip={label} data-rests={count === 0 || undefined}>
            <span aria-hidden>{emoji}</span>
            <span role="img" aria-label={`${label}: ${count}`}>
              {count}
            </span>
          </li>
        ))}
      </ul>
    </>
  );
};

/**
 * A press sends no reaction; it opens the list of what the room has sent. The key is disabled
 * while the webinar is not open, and its tip then shows `OPENS_ROOM`.
 */
const ReactKey = () => {
  const isOpen = useStudio(isWebinarOpen);
  const counts = useStore(useWebinar().talk, ({ reactionCounts }) => reactionCounts);
  // The starting 0 matters, because `reduce` throws on an empty array without it. A total of 0
  // shows no badge.
  const total = Object.values(counts).reduce((sum, count) => sum + count, 0);
  const { buttonProps, popover } = usePopover('Reactions in the last minute', () => <Reactions />);
  return (
    <>
      <DockKey
        icon={SmilePlus}
        count={total}
        disabled={!isOpen}
        data-tip={isOpen ? undefined : OPENS_ROOM}
        {...buttonProps}
      >
        React
      </DockKey>
      {popover}
    </>
  );
};

/**
 * Typed by what `phaseOf` returns, so a new phase does not compile until it has a word here.
 */
const RECORD_KEY: Record<ReturnType<typeof phaseOf>, string> = {
  starting: 'Starting',
  recording: 'Recording',
  armed: 'Armed',
  saving: 'Saving',
  idle: 'Record',
};

/**
 * The word follows the phase, while the icon, the clock and the light follow `isRecordingLocal`.
 * When that is false, so is `figure`, and `DockKey` falls back to the icon.
 */
const RecordKey = () => {
  const phase = useStudio(phaseOf);
  const isRecording = useStudio((state) => state.isRecordingLocal);
  const startedAt = useStudio((state) => state.recordingStartedAt);
  const { toggleLocalRecording } = useRecording().actions;
  // Stands below the hooks, since React needs the same hooks in every drawing. The divider
  // disappears along with the key.
  if (!readStudioCapabilities().localRecording) return null;
  return (
    <>
      <hr />
      <DockKey
        icon={isRecording ? Square : Circle}
        figure={isRecording && <ElapsedClock since={startedAt} />}
        isLit={isRecording}
        data-press-once
        aria-pressed={isRecording}
        data-tip={isRecording ? undefined : 'Start local recording'}
        onClick={toggleLocalRecording}
      >
        {RECORD_KEY[phase]}
      </DockKey>
    </>
  );
};

/**
 * Two enabled destinations A and B with the title T give `A, B · “T”`. A missing part takes its
 * separator with it, and with neither the text is empty, so `Air` draws no line. During a
 * broadcast, the values come from `asBegun` instead of the current choice.
 */
const whereTo = (state: StudioState): string => {
  const shown = isBroadcasting(state) ? asBegun(state) : state;
  const names = shown.destinations.filter(({ enabled }) => enabled).map(hubDestinationName);
  const title = sentTitle(shown);
  return [names.join(', '), title && `“${title}”`].filter(Boolean).join(' · ');
};

/**
 * Says where the show goes and under which title, because the destinations may be hidden behind another tab, and may
 * have been chosen for another show.
 */
const Air = () => {
  // With `isVero` set, no destination has to be selected: the hint stays away even if the last one
  // is switched off meanwhile.
  const hasTarget = useStudio((state) => state.isVero || hasSelectedTarget(state));
  const text = useStudio(whereTo);
  // Ties the line of text to the button as its description for screen readers.
  const id = useId();
  return (
    <span className="room-dock__air" data-tip={hasTarget ? undefined : 'Select at least one destination to go live.'}>
      {hasTarget && text && (
        <span id={id} className="legend cut" title={text}>
          {text}
        </span>
      )}
      <GoVeroButton hasNotes={false} describedBy={id} onEndVeroRequest={useStudioUi().requestEndVero} />
    </span>
  );
};

const WayOut = () => {
  const { requestEnd, requestLeave } = useWebinar().actions;
  // Read before the early return, although only "Leave" needs it, because hooks may not be
  // skipped. A defined blocker disables that button and becomes its tip.
  const blocker = useStudio(switchBlockerOf);
  // A rehearsal is left, because its end would be that of the webinar, and so is the room of another Studio.
  if (useStudio((state) => isHoldingWebinar(state) && !isBeforeItsTime(state)))
    return (
      <Button kind="danger" size="l" onClick={requestEnd}>
        End webinar
      </Button>
    );
  return (
    <Button size="l" disabled={blocker !== undefined} data-tip={blocker ?? 'Back to the studio'} onClick={requestLeave}>
      Leave
    </Button>
  );
};

/**
 * True on air, or in a held webinar whose time has come, as long as no local recording runs. A
 * rehearsal that is not broadcast gives false.
 */
const isUnrecorded = (state: StudioState): boolean =>
  !state.isRecordingLocal && (isBroadcasting(state) || (isHoldingWebinar(state) && !isBeforeItsTime(state)));

/** The keys that the host needs during a webinar. */
export const RoomDock = () => {
  const { settings, talk, actions } = useWebinar();
  const { onStage, attendees, raisedHands, waiting } = usePeople();
  // A raised hand moves a person out of `attendees` into a list of its own, so both are added: two
  // attendees and one hand make 3 guests.
  const guests = attendees.length + raisedHands.length;
  // `rightTab` says which panel is in front, `peopleTab` and `view` what is chosen inside it. A
  // key counts as pressed only if both fit: with the chat in front, "Hands" is not pressed even if
  // `peopleTab` is still "hands".
  const tab = useStore(settings, ({ rightTab }) => rightTab);
  const peopleTab = useStore(settings, (now) => now.peopleTab);
  const view = useStore(talk, (now) => now.view);
  const unread = useUnreadTalk();
  const questions = useStore(talk, countOpenQuestions);
  const { openAddSource } = useSourceDialogs().actions;
  // The hook comes first, as `&&` would skip it if the capability were missing. Without local
  // recording there is no record key, so the note does not appear either.
  const isLost = useStudio(isUnrecorded) && readStudioCapabilities().localRecording;
  return (
    <section className="panel room-dock" aria-label="Webinar controls">
      <div className="room-dock__people">
        <p className="note">
          {onStage.length + 1} on stage · {guests} {guests === 1 ? 'guest' : 'guests'} · {waiting.length} waiting
          {isLost && ' · not\u00a0recorded'}
        </p>
        <SoundAlert />
      </div>
      <div className="room-dock__keys">
        <OwnDevices />
        <ShareKey />
        <DockKey icon={Layers} onClick={openAddSource}>
          Sources
        </DockKey>
        <hr />
        <DockKey
          icon={Users}
          count={waiting.length}
          aria-pressed={tab === 'people' && peopleTab !== 'hands'}
          onClick={() => actions.openPeople('room')}
        >
          People
        </DockKey>
        <DockKey
          icon={Hand}
          count={raisedHands.length}
          aria-pressed={tab === 'people' && peopleTab === 'hands'}
          onClick={() => actions.openPeople('hands')}
        >
          Hands
        </DockKey>
        <DockKey
          icon={MessageSquare}
          count={unread}
          aria-pressed={tab === 'chat' && view === 'chat'}
          onClick={() => actions.openTalk('chat')}
        >
          Chat
        </DockKey>
        <DockKey
          icon={CircleQuestionMark}
          count={questions}
          aria-pressed={tab === 'chat' && view === 'qa'}
          onClick={() => actions.openTalk('qa')}
        >
          Q&A
        </DockKey>
        <ReactKey />
        <RecordKey />
      </div>
      <div className="room-dock__end">
        <Air />
        <WayOut />
      </div>
    </section>
  );
};
