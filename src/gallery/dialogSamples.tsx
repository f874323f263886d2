/*
 * Shows dialogs, a menu and notices with fixed texts, mostly as plain elements that are open from
 * the start. Closing and choosing are wired to an empty function or to nothing, so a sample stays
 * on screen whatever is pressed. Only the samples with a control that takes a value, a checkbox
 * and a text field, keep state.
 */
import {
  Download,
  FolderOpen,
  Image,
  LayoutDashboard,
  LifeBuoy,
  LogOut,
  MessageSquare,
  Monitor,
  Power,
  RefreshCw,
  Settings as SettingsIcon,
  Sparkles,
  VolumeX,
} from 'lucide-react';
import { useState } from 'react';
import { NoticeModalHost } from '../studio/workspace/cards';
import { AppModal, AskDialog, Button, Menu, Notice, NoticeStack, TextField } from '../ui';

const nothing = () => {};

/**
 * The mark for first focus is on the answer that keeps the broadcast, not on the one that ends it.
 * The buttons have no handlers, so pressing them changes nothing.
 */
export const EndVero = () => (
  <AskDialog
    title="End Studio broadcast?"
    text="This ends your broadcast on every destination. The local recording continues until you stop it."
    onClose={nothing}
    foot={
      <>
        <Button data-first-focus>Keep Vero</Button>
        <Button kind="air">End Vero</Button>
      </>
    }
  />
);

/**
 * Differs from the question above in the kind of its second button: `danger` for deleting, where
 * ending a broadcast uses `air`. The harmless answer again has the mark for first focus.
 */
export const DeleteScene = () => (
  <AskDialog
    title="Delete scene?"
    text="The scene “Harbour film” will be deleted from this production. This cannot be undone."
    onClose={nothing}
    foot={
      <>
        <Button data-first-focus>Keep scene</Button>
        <Button kind="danger">Delete scene</Button>
      </>
    }
  />
);

/**
 * The text holds a line break, so the file name and its length and size are two lines of one
 * string. The action names a recording, but both `reveal` entries are undefined, so this sample
 * has no function that could open the folder.
 */
export const SavedNotice = () => (
  <NoticeModalHost
    notice={{
      title: 'Recording saved',
      text: 'Harbour Nights 20-55-04.mp4\n1 h 12 min, 4.1 GB',
      acceptText: 'Show in folder',
      action: { kind: 'reveal-recording', filePath: 'Harbour Nights 20-55-04.mp4' },
    }}
    closeNoticeModal={nothing}
    showNoticeModal={nothing}
    reveal={{ snapshot: undefined, recording: undefined }}
  />
);

/**
 * Has a link and a checkbox besides the two answers, which makes it the fullest form of this
 * dialog here.
 */
export const Question = () => {
  // The dialog gets the tick as a value with a callback, so the state has to live here; with a
  // constant the box could not be ticked.
  const [checked, setChecked] = useState(false);
  return (
    <AppModal
      open
      title="Share computer sound?"
      text="Everything that this computer plays will be heard on air."
      acceptText="Share sound"
      declineText="Not now"
      link="https://varnelo.example/help/sound"
      linkTitle="How computer sound works"
      dontShowAgain={{ checked, onChange: setChecked, label: 'Don’t show again' }}
      onConfirm={nothing}
      onCancel={nothing}
    />
  );
};

/**
 * Uses the `system-exit` variant, which comes with a context title and text that name what would
 * be interrupted.
 */
export const ExitStudio = () => (
  <AppModal
    open
    variant="system-exit"
    title="Exit Studio?"
    text="Leaving now ends the broadcast on every destination."
    contextTitle="Harbour Nights"
    contextText="Vero now"
    acceptText="Exit Studio"
    declineText="Stay"
    onConfirm={nothing}
    onCancel={nothing}
  />
);

/**
 * The string `line` among the entries separates groups, here four, four and two entries. One entry
 * has a hint and another has a count in its label, so both ways of pointing out news can be
 * compared.
 */
export const AccountMenu = () => (
  <Menu
    label="Account"
    at={{ left: 16, right: 16, top: 0, bottom: 16 }}
    onClose={nothing}
    head={
      <>
        <p>Ines Falk</p>
        <p className="note">Inesfalk</p>
      </>
    }
    entries={[
      { icon: FolderOpen, label: 'Projects', onSelect: nothing },
      { icon: LayoutDashboard, label: 'Layout & panels', onSelect: nothing },
      { icon: Monitor, label: 'Monitors & windows', onSelect: nothing },
      { icon: RefreshCw, label: 'Refresh profile', onSelect: nothing },
      'line',
      { icon: SettingsIcon, label: 'Settings', onSelect: nothing },
      { icon: Download, label: 'Updates', hint: 'New', onSelect: nothing },
      { icon: LifeBuoy, label: 'Contact support (2)', onSelect: nothing },
      { icon: Sparkles, label: 'What’s new', onSelect: nothing },
      'line',
      { icon: Power, label: 'Exit Studio', onSelect: nothing },
      { icon: LogOut, label: 'Sign out', onSelect: nothing },
    ]}
  />
);

/**
 * The four notices cover different shapes: an alert with a button, an alert without one, a message
 * with a reply field, and a plain notice. They share one stack, so their spacing and order can be
 * judged together.
 */
export const Notices = () => {
  // Holds the typed reply, because the field shows only the value it is given. The reply button
  // has no handler, so the text stays.
  const [reply, setReply] = useState('');
  return (
    <NoticeStack>
      <Notice
        icon={VolumeX}
        tally="alert"
        title="No audio is reaching the live broadcast"
        text="Master is muted."
        onDismiss={nothing}
      >
        <Button>Open Mixer</Button>
      </Notice>
      <Notice
        icon={RefreshCw}
        tally="alert"
        title="Twitch is reconnecting (attempt 2/3)"
        text="The other destinations are not affected."
        onDismiss={nothing}
      />
      <Notice
        icon={MessageSquare}
        title="Backstage message"
        text="Ada Lind: I am ready when you are."
        onDismiss={nothing}
      >
        <TextField label="Reply backstage" hideLabel placeholder="Reply backstage" value={reply} onChange={setReply} />
        <Button>Reply</Button>
      </Notice>
      <Notice icon={Image} title="Snapshot saved" text="Harbour Nights 20-55-04.png" onDismiss={nothing} />
    </NoticeStack>
  );
};
