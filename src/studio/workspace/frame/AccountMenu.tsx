import { ChevronDown } from 'lucide-react';
import { useState } from 'react';
import { readStudioCapabilities } from '../../../config/studioCapabilities';
import { requestOfStudio } from '../../../config/windowEvents';
import { AppModal, Icon, type MenuEntry, useMenu } from '../../../ui';
import { displayNameOf, useStudio, useStudioActions } from '../../runtime';
import { useWorkspaceLayout } from './useWorkspaceLayout';

const capitalised = (text: unknown): string => {
  const word = typeof text === 'string' ? text : '';
  return word.charAt(0).toUpperCase() + word.slice(1);
};

export const AccountMenu = ({ onLogout }: { onLogout: () => void }) => {
  const user = useStudio((state) => state.user);
  const { refreshAll, openSettings } = useStudioActions();
  const { setManagerOpen } = useWorkspaceLayout();
  const [isRefreshing, setRefreshing] = useState(false);
  const [isLeaving, setLeaving] = useState(false);
  const capabilities = readStudioCapabilities();
  const name = displayNameOf(user);

  const refresh = () => {
    setRefreshing(true);
    refreshAll().finally(() => setRefreshing(false));
  };
  const entries: MenuEntry[] = [
    { label: 'Workspace & panels', onSelect: () => setManagerOpen(true) },
    { label: isRefreshing ? 'Refreshing…' : 'Refresh profile', onSelect: refresh, isDisabled: isRefreshing },
    { label: 'Settings', onSelect: () => openSettings('account') },
    ...(capabilities.appUpdates ? [{ label: 'Updates', onSelect: () => requestOfStudio('varnelo:open-update') }] : []),
    'line',
    { label: 'Exit Studio', onSelect: () => requestOfStudio('varnelo:open-exit') },
    { label: 'Sign out', onSelect: () => setLeaving(true) },
  ];
  const head = (
    <>
      <strong>{name || 'Profile unavailable'}</strong>
      <p className="note">{capitalised(user?.nickname)}</p>
    </>
  );
  const { buttonProps, menu } = useMenu('Account', entries, head);

  return (
    <>
      <button type="button" className="btn btn--quiet account" aria-label="Account menu" {...buttonProps}>
        <span className="face">
          {user?.pictureURL ? <img src={user.pictureURL} alt="" /> : (name || 'P').charAt(0).toUpperCase()}
        </span>
        <span>{name.split(' ')[0] || 'Profile'}</span>
        <Icon of={ChevronDown} />
      </button>
      {menu}
      <AppModal
        open={isLeaving}
        title="Log Out"
        text="Are you sure you want to log out from this user?"
        acceptText="Yes"
        declineText="No"
        onConfirm={() => {
          setLeaving(false);
          onLogout();
        }}
        onCancel={() => setLeaving(false)}
      />
    </>
  );
};
