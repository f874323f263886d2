/** The devices that the operator has chosen on this computer, kept for each account. */

const KEYS = {
  camera: 'varnelo:selected-camera:v1',
  microphone: 'varnelo:selected-microphone:v1',
  speaker: 'varnelo:selected-speaker:v1',
  monitoring: 'varnelo:monitoring:v1',
  firstRunSetupDone: 'varnelo:first-run-setup:v1',
  computerSound: 'varnelo:computer-sound:v1',
  loopbackDevice: 'varnelo:screenShareLoopbackDevice',
} as const;

const read = (key: string): string => {
  try {
    return localStorage.getItem(key) ?? '';
  } catch {
    return '';
  }
};
const write = (key: string, value: string): void => {
  try {
    if (value) localStorage.setItem(key, value);
    else localStorage.removeItem(key);
  } catch {
    // If it cannot be stored, the choice lasts until the Studio closes.
  }
};
const textPreference = (key: string) => ({ load: () => read(key), save: (value: string) => write(key, value) });
const flagPreference = (key: string) => ({
  load: () => read(key) === '1',
  save: (on: boolean) => write(key, on ? '1' : ''),
});

/**
 * A device that somebody has chosen. Some devices get a new id when they are plugged in again, and are then known by
 * their name. It is empty if another device had the same one.
 */
export type ChosenDevice = { deviceId: string; label: string };
export const NO_DEVICE: ChosenDevice = { deviceId: '', label: '' };

const devicePreference = (key: string) => ({
  load: (): ChosenDevice => ({ deviceId: read(key), label: read(`${key}:name`) }),
  save: ({ deviceId, label }: ChosenDevice) => {
    write(key, deviceId);
    write(`${key}:name`, label);
  },
});

const camera = textPreference(KEYS.camera);
const microphone = devicePreference(KEYS.microphone);
const speaker = devicePreference(KEYS.speaker);
const monitoring = flagPreference(KEYS.monitoring);
const firstRunSetupDone = flagPreference(KEYS.firstRunSetupDone);
const computerSound = flagPreference(KEYS.computerSound);

export const { load: loadSelectedCameraId, save: saveSelectedCameraId } = camera;
export const { load: loadChosenMicrophone, save: saveChosenMicrophone } = microphone;
export const { load: loadChosenSpeaker, save: saveChosenSpeaker } = speaker;
export const { load: loadMonitoringEnabled, save: saveMonitoringEnabled } = monitoring;
export const { load: loadFirstRunSetupDone, save: saveFirstRunSetupDone } = firstRunSetupDone;
export const { load: loadComputerSoundChoice, save: saveComputerSoundChoice } = computerSound;

export type LoopbackSelection = { deviceId: string; label: string };

export const loadScreenShareLoopbackSelection = (): LoopbackSelection | null => {
  try {
    const { deviceId, label } = JSON.parse(read(KEYS.loopbackDevice)) as Record<string, unknown>;
    return typeof deviceId === 'string' ? { deviceId, label: typeof label === 'string' ? label : '' } : null;
  } catch {
    return null;
  }
};
export const saveScreenShareLoopbackSelection = (selection: Partial<LoopbackSelection> | null): void =>
  write(KEYS.loopbackDevice, selection?.deviceId ? JSON.stringify(selection) : '');
