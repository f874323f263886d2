import type { PickerSource } from '../../../bridge/devices/desktop';
import { textOf } from '../../../bridge/reading';
import type { CaptureKind } from '../composition';
import {
  type ChosenDevice,
  loadChosenCamera,
  loadChosenMicrophone,
  loadChosenSpeaker,
  loadMonitoringEnabled,
  type StatePart,
} from '../runtime';

export type DeviceEntry = {
  deviceId: string;
  label: string;
  kind?: string;
  groupId?: string;
  /** Where it is plugged in. Wireless and virtual devices have none, and a browser does not know it. */
  port?: string;
  /** No microphone hears it. A browser does not know this. */
  isHeadphones?: true;
  /** This computer has had two devices of this name at once. */
  hasTwin?: boolean;
};

/** The devices of this computer, the operator's choice of them, and the state of the screen picker. */
export type CaptureState = {
  devicesReady: boolean;
  cameras: DeviceEntry[];
  microphones: DeviceEntry[];
  speakers: DeviceEntry[];
  selectedCameraId: string;
  /** The operator's choice. `selectedMicrophoneId` is the one in use, which may be another one. */
  chosenMicrophone: ChosenDevice;
  selectedMicrophoneId: string;
  selectedSpeakerId: string;
  monitoringEnabled: boolean;
  deviceSetupOpen: boolean;
  screenPickerOpen: boolean;
  screenSources: PickerSource[];
  pendingCaptureKind: CaptureKind | null;
  screenShareMode: string;
  screenShareSound: boolean;
};

declare module '../runtime/state' {
  interface StudioState extends CaptureState {}
}

export const capturePart: StatePart<CaptureState, 'screenShareMode' | 'screenShareSound'> = {
  initial: () => ({
    devicesReady: false,
    cameras: [],
    microphones: [],
    speakers: [],
    selectedCameraId: loadChosenCamera().deviceId,
    chosenMicrophone: loadChosenMicrophone(),
    selectedMicrophoneId: loadChosenMicrophone().deviceId,
    selectedSpeakerId: loadChosenSpeaker().deviceId,
    monitoringEnabled: loadMonitoringEnabled(),
    deviceSetupOpen: false,
    screenPickerOpen: false,
    screenSources: [],
    pendingCaptureKind: null,
    screenShareMode: 'focusContent',
    screenShareSound: true,
  }),
  saved: ['screenShareMode', 'screenShareSound'],
  restore: ({ screenShareMode, screenShareSound }) => ({
    screenShareMode: textOf(screenShareMode) || 'focusContent',
    screenShareSound: screenShareSound !== false,
  }),
};
