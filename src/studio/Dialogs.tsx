/*
 * Draws the dialogs named in the `open` store, which `useDialogs` provides. Each name is looked up
 * in a table of components, and the component gets an `onClose` bound to that name, so several
 * dialogs can be open at once and close separately.
 */
import { type ComponentType, useEffect } from 'react';
import { onStudioRequest } from '../config/windowEvents';
import { useStore } from '../store';
import { JoinProduction } from './contributor';
import { InviteContributorDialog } from './guests';
import { type DialogName, useDialogs } from './runtime';
import { IntroDialog, PlannedWebinarsDialog, ScheduleWebinarDialog } from './webinar';
import { ExitStudioDialog, StudioWindowsManager, useSurfaceOpener } from './workspace';

type DialogProps = { onClose: () => void };

const InviteDialog = ({ onClose }: DialogProps) => {
  const openGuestRoom = useSurfaceOpener('extended-guest-room');
  // Stays falsy while there is no `openGuestRoom`, so the dialog then gets no handler for the
  // room. Otherwise the invitation closes first and is not left open beside the room.
  const leaveFor =
    openGuestRoom &&
    (() => {
      onClose();
      openGuestRoom();
    });
  return <InviteContributorDialog onClose={onClose} onOpenGuestRoom={leaveFor} />;
};

/**
 * The `Record` type makes a new `DialogName` without a component here a type error.
 */
const DIALOGS: Record<DialogName, ComponentType<DialogProps>> = {
  exit: ExitStudioDialog,
  invite: InviteDialog,
  join: JoinProduction,
  windows: StudioWindowsManager,
  webinarIntro: IntroDialog,
  scheduleWebinar: ScheduleWebinarDialog,
  plannedWebinars: PlannedWebinarsDialog,
};

/** Shows the dialogs that `openDialog` has opened. */
export const Dialogs = () => {
  const { open, actions } = useDialogs();
  const { openDialog, closeDialog } = actions;
  const names = useStore(open, (now) => now);
  // `App` sends this when the window is about to close.
  useEffect(() => onStudioRequest('varnelo:open-exit', () => openDialog('exit')), [openDialog]);
  return names.map((name) => {
    const Dialog = DIALOGS[name];
    return <Dialog key={name} onClose={() => closeDialog(name)} />;
  });
};
