import { textsOf } from './savedValues';
import { readJson } from './storedJson';

/** The devices that the operator has chosen on this computer, kept for each account. */

const KEYS = {
  camera: 'varnelo:selected-camera:v1',
  microphone: 'varnelo:selected-microphone:v1',
  speaker: 'varnelo:selected-speaker:v1',
  monitoring: 'varnelo:monitoring:v1',
  firstRunSetupDone: 'varnelo:first-run-setup:v1',
  computerSound: 'varnelo:computer-sound:v1',
  twins: 'varnelo:twin-devices:v1',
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
const flagPreference = (key: string) => ({
  load: () => read(key) === '1',
  save: (on: boolean) => write(key, on ? '1' : ''),
});

/** A device that somebody has chosen. The system may give it another id when it is plugged in again. */
export type ChosenDevice = { deviceId: string; label: string; port?: string };
export const NO_DEVICE: ChosenDevice = { deviceId: '', label: '' };

const devicePreference = (key: string) => ({
  load: (): ChosenDevice => {
    const port = read(`${key}:port`);
    return { deviceId: read(key), label: read(`${key}:name`), ...(port && { port }) };
  },
  save: ({ deviceId, label, port = '' }: ChosenDevice) => {
    write(key, deviceId);
    write(`${key}:name`, label);
    write(`${key}:port`, port);
  },
});

const camera = devicePreference(KEYS.camera);
const microphone = devicePreference(KEYS.microphone);
const speaker = devicePreference(KEYS.speaker);
const monitoring = flagPreference(KEYS.monitoring);
const firstRunSetupDone = flagPreference(KEYS.firstRunSetupDone);
const computerSound = flagPreference(KEYS.computerSound);

export const { load: loadChosenCamera, save: saveChosenCamera } = camera;
export const { load: loadChosenMicrophone, save: saveChosenMicrophone } = microphone;
export const { load: loadChosenSpeaker, save: saveChosenSpeaker } = speaker;
export const { load: loadMonitoringEnabled, save: saveMonitoringEnabled } = monitoring;
export const { load: loadFirstRunSetupDone, save: saveFirstRunSetupDone } = firstRunSetupDone;
export const { load: loadComputerSoundChoice, save: saveComputerSoundChoice } = computerSound;

/** The names that two attached devices of this computer have had at once. All accounts share them. */
export const loadTwinNames = (): string[] => textsOf(readJson({ getItem: read }, KEYS.twins));
export const saveTwinNames = (names: readonly string[]): void => write(KEYS.twins, JSON.stringify(names));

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
