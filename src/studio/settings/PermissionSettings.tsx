/*
 * Shows the state of each permission and offers a button where something can be done. The states
 * come from usePermissionStates, and its refresh runs after a request so that the badge and the
 * button follow the result. Screen capture is different: its row has a fixed state and opens the
 * source picker instead of requesting a permission.
 */
import { Bell, Camera, Mic, MonitorUp } from 'lucide-react';
import { detectStudioRuntime } from '../../config/studioRuntime';
import { Button, Chip, Icon, type IconDrawing } from '../../ui';
import { useCapture } from '../capture';
import { type PermissionKind, requestPermission, usePermissionStates } from './permissions';

/**
 * A state without an entry here is shown as "UNKNOWN".
 */
const BADGES: Record<string, string> = { granted: 'GRANTED', prompt: 'ASK WHEN USED', denied: 'DENIED' };

type RowProps = {
  icon: IconDrawing;
  title: string;
  text: string;
  state: string;
  /**
   * Left out when there is nothing to press; the row then draws an empty span to keep its columns.
   */
  action?: { label: string; run: () => void };
};

const PermissionRow = ({ icon, title, text, state, action }: RowProps) => (
  <div className="setting setting--device">
    <Icon of={icon} size="l" />
    <div>
      <p>{title}</p>
      <p className="note">{text}</p>
    </div>
    <Chip isLit={state === 'granted'} tally={state === 'denied' ? 'alert' : undefined}>
      {BADGES[state] ?? 'UNKNOWN'}
    </Chip>
    {action ? <Button onClick={action.run}>{action.label}</Button> : <span />}
  </div>
);

export const PermissionSettings = () => {
  const { states, refresh } = usePermissionStates();
  // Decides whether the notifications row appears and which closing hint is shown.
  const isDesktop = detectStudioRuntime() === 'desktop';
  const { openScreenSourcePicker } = useCapture().actions;
  // Builds the button for one kind of permission. Callers use it only in the 'prompt' state, so
  // the button goes away once refresh reports 'granted' or 'denied', and a denied row offers no
  // request.
  const grant = (kind: PermissionKind) => ({
    label: 'Grant access',
    run: () => void requestPermission(kind).then(refresh),
  });
  return (
    <>
      <PermissionRow
        icon={Camera}
        title="Camera"
        text="Used for video sources"
        state={states.camera}
        action={states.camera === 'prompt' ? grant('camera') : undefined}
      />
      <PermissionRow
        icon={Mic}
        title="Microphone"
        text="Used for audio sources"
        state={states.microphone}
        action={states.microphone === 'prompt' ? grant('microphone') : undefined}
      />
      <PermissionRow
        icon={MonitorUp}
        title="Screen recording"
        text="Used for display and window capture"
        state="prompt"
        action={{ label: 'Choose screen', run: () => void openScreenSourcePicker('screenShare') }}
      />
      {isDesktop && (
        <PermissionRow
          icon={Bell}
          title="Notifications"
          text="Used for updates and stream warnings"
          state={states.notifications}
          action={states.notifications === 'prompt' ? grant('notifications') : undefined}
        />
      )}
      <p className="note settings__note">
        {isDesktop
          ? 'Studio checks permissions again after you return from system settings.'
          : 'Change permissions in the address bar. Studio checks them again when you return to this page.'}
      </p>
    </>
  );
};
