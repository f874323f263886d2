import { useCallback, useEffect, useRef, useState } from 'react';

export type PermissionKind = 'camera' | 'microphone' | 'notifications';
/** The browser's own words (`granted`, `prompt`, `denied`), or `unknown`. */
export type PermissionStates = Record<PermissionKind, string>;

const readNotificationPermission = (): string => {
  if (typeof Notification === 'undefined') return 'unknown';
  return Notification.permission === 'default' ? 'prompt' : Notification.permission;
};

const queryPermission = async (name: PermissionName): Promise<string> => {
  try {
    return (await navigator.permissions.query({ name })).state;
  } catch {
    return 'unknown';
  }
};

const initialStates = (): PermissionStates => ({
  camera: 'unknown',
  microphone: 'unknown',
  notifications: readNotificationPermission(),
});

/** The browser's permissions, read again whenever the operator returns to the window. */
export const usePermissionStates = () => {
  const [states, setStates] = useState(initialStates);
  const latest = useRef(0);

  const refresh = useCallback(async () => {
    const mine = ++latest.current;
    const read = initialStates();
    read.camera = await queryPermission('camera' as PermissionName);
    read.microphone = await queryPermission('microphone' as PermissionName);
    if (mine === latest.current) setStates(read);
  }, []);

  useEffect(() => {
    void refresh();
    window.addEventListener('focus', refresh);
    return () => {
      latest.current = Number.POSITIVE_INFINITY;
      window.removeEventListener('focus', refresh);
    };
  }, [refresh]);

  return { states, refresh };
};

/** Makes the browser ask for the permission. The device that this opens is closed at once. */
export const requestPermission = async (kind: PermissionKind): Promise<void> => {
  try {
    if (kind === 'notifications') return void (await Notification.requestPermission());
    const stream = await navigator.mediaDevices.getUserMedia(kind === 'camera' ? { video: true } : { audio: true });
    for (const track of stream.getTracks()) track.stop();
  } catch {
    // The next read of the states shows the refusal.
  }
};
