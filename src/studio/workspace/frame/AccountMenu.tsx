/*
 * Renders the account button with its menu, and the question that comes before signing out. The
 * entries are rebuilt on each render from the capabilities, the account state and the updates and
 * support stores, then handed to useMenu, which returns the button's props and the open menu.
 * Signing out takes two steps: the entry only opens the modal, and confirming it ends the show
 * first and calls onLogout after that. The modal's text is put together from what the current show
 * would lose or save.
 */
import {
  ChevronDown,
  Download,
  FolderOpen,
  LayoutDashboard,
  LifeBuoy,
  LogOut,
  MonitorUp,
  Power,
  RefreshCw,
  Settings,
  Sparkles,
} from 'lucide-react';
import { type Ref, useEffect, useState } from 'react';
import { readStudioCapabilities } from '../../../config/studioCapabilities';
import { useStore } from '../../../store';
import { AppModal, Icon, type MenuEntry, useMenu } from '../../../ui';
import { accountLineOf, displayNameOf, useAccount } from '../../account';
import { isUpdateWaiting, useNews } from '../../news';
import { useProjects } from '../../projects';
import { isAtWork, useDialogs, useSettingsDialog, useStudio } from '../../runtime';
import { useDeselectWhile } from '../../selection';
import { contactSupportMenuLabel, countAnsweredTickets, useSupport } from '../../support';
import { isWebinarShown } from './isWebinarShown';
import { endedByLeaving, savedLater, whatStays } from './questions';
import { useShowEnd } from './useShowEnd';
import { useWorkspaceLayout } from './useWorkspaceLayout';

/** Updates, support and news. */
const useMakerEntries = (): MenuEntry[] => {
  const { updates, actions } = useNews();
  const support = useSupport();
  // Both values are selected from stores, so the hint and the support label follow later changes.
  // Tickets that are null or undefined count as an empty list.
  const isNew = useStore(updates, isUpdateWaiting);
  const answered = useStore(support.store, ({ tickets }) => countAnsweredTickets(tickets ?? []));
  // An update would end the show.
  const isBusy = useStudio(isAtWork);
  // While isAtWork holds, the entry stays listed but cannot be chosen. The hint is spread in only
  // when an update waits, so the two conditions are independent.
  const updateEntry: MenuEntry = {
    label: 'Updates',
    icon: Download,
    onSelect: actions.openUpdates,
    isDisabled: isBusy,
    ...(isNew && { hint: 'New', hintText: 'A new version is available' }),
  };
  // Without the appUpdates capability the updates entry is left out altogether, not just disabled.
  return [
    ...(readStudioCapabilities().appUpdates ? [updateEntry] : []),
    { label: contactSupportMenuLabel(answered), icon: LifeBuoy, onSelect: support.actions.openSupport },
    { label: 'What’s new', icon: Sparkles, onSelect: actions.openWhatsNew },
  ];
};

export type AccountMenuProps = { onLogout: () => void; accountButton: Ref<HTMLButtonElement> };

/**
 * Takes the first Unicode letter anywhere in the name, skipping digits, spaces and signs: "42
 * élan" gives "É". A name without a letter, or an empty one, gives "P".
 */
const initialOf = (name: string): string => (/\p{L}/u.exec(name)?.[0] ?? 'P').toUpperCase();

export const AccountMenu = ({ onLogout, accountButton }: AccountMenuProps) => {
  const user = useStudio((state) => state.user);
  const { refreshAll } = useAccount().actions;
  const { openDialog } = useDialogs().actions;
  const { openSettings } = useSettingsDialog().actions;
  const { openProjects } = useProjects().actions;
  const { setManagerOpen } = useWorkspaceLayout();
  // Kept here and not in a store: it lasts as long as this component and only drives the label and
  // the disabled state of the refresh entry.
  const [isRefreshing, setRefreshing] = useState(false);
  const [isLeaving, setLeaving] = useState(false);
  const ended = useStudio(endedByLeaving);
  const later = useStudio(savedLater);
  const endShow = useShowEnd();
  const name = displayNameOf(user);
  const hasDock = !useStudio(isWebinarShown);

  // The flag is set before the request starts, which disables the entry and so prevents a second
  // refresh in parallel. Clearing it in finally enables the entry again whether the promise
  // fulfils or rejects.
  const refresh = () => {
    setRefreshing(true);
    refreshAll().finally(() => setRefreshing(false));
  };
  // useMakerEntries is a hook, so its call has to stay unconditional within this list. Entries
  // that depend on a condition are spread as an empty array when it fails, which leaves no gap in
  // the menu.
  const entries: MenuEntry[] = [
    ...(hasDock ? [{ label: 'Layout & panels', icon: LayoutDashboard, onSelect: () => setManagerOpen(true) }] : []),
    { label: 'Monitors & windows', icon: MonitorUp, onSelect: () => openDialog('windows') },
    {
      label: isRefreshing ? 'Refreshing…' : 'Refresh profile',
      icon: RefreshCw,
      onSelect: refresh,
      isDisabled: isRefreshing,
    },
    ...(readStudioCapabilities().localProjects
      ? [{ label: 'Projects', icon: FolderOpen, onSelect: () => void openProjects() }]
      : []),
    { label: 'Settings', icon: Settings, onSelect: () => openSettings('account') },
    ...useMakerEntries(),
    'line',
    { label: 'Exit Studio', icon: Power, onSelect: () => openDialog('exit') },
    { label: 'Sign out', icon: LogOut, onSelect: () => setLeaving(true) },
  ];
  const head = (
    <>
      <strong>{name || 'Profile unavailable'}</strong>
      <p className="note">{accountLineOf(user)}</p>
    </>
  );
  // The menu value is falsy while closed, so it doubles as the open state for the two effects
  // below.
  const { buttonProps, menu } = useMenu('Account', entries, head);
  const isOpen = Boolean(menu);
  const { refreshTickets } = useSupport().actions;
  useDeselectWhile(isOpen);
  // Asks for the tickets when the menu opens, not while it stays closed. The answered count in the
  // support label is read from the support store.
  useEffect(() => {
    if (isOpen) void refreshTickets();
  }, [isOpen, refreshTickets]);

  return (
    <>
      <button
        ref={accountButton}
        type="button"
        className="btn btn--quiet account"
        aria-label="Account menu"
        aria-description={name}
        {...buttonProps}
      >
        <span className="face">{user?.pictureURL ? <img src={user.pictureURL} alt="" /> : initialOf(name)}</span>
        <span>{name.split(' ')[0] || 'Profile'}</span>
        <Icon of={ChevronDown} />
      </button>
      {menu}
      <AppModal
        open={isLeaving}
        title="Sign out?"
        text={[ended, later, whatStays(), 'You can sign in again at any time.'].filter(Boolean).join(' ')}
        acceptKind={ended ? 'air' : 'main'}
        acceptText="Sign out"
        declineText="Cancel"
        onConfirm={() => {
          // The modal closes at once, while ending the show may take a while. onLogout is chained
          // to the promise, so it does not run before endShow has finished.
          setLeaving(false);
          void endShow().then(onLogout);
        }}
        onCancel={() => setLeaving(false)}
      />
    </>
  );
};
