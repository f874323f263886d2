import type { PickerSource } from '../../../bridge/devices/desktop';
import type { CaptureKind } from '../composition';
import {
  loadMonitoringEnabled,
  loadSelectedCameraId,
  loadSelectedMicrophoneId,
  loadSelectedSpeakerId,
  type StatePart,
} from '../runtime';

export type DeviceEntry = { deviceId: string; label: string; kind?: string; groupId?: string };

/** The devices of this computer, the operator's choice of them, and the state of the screen picker. */
export type CaptureState = {
  devicesReady: boolean;
  cameras: DeviceEntry[];
  microphones: DeviceEntry[];
  speakers: DeviceEntry[];
  selectedCameraId: string;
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

export const capturePart: StatePart<CaptureState> = {
  initial: () => ({
    devicesReady: false,
    cameras: [],
    microphones: [],
    speakers: [],
    selectedCameraId: loadSelectedCameraId(),
    selectedMicrophoneId: loadSelectedMicrophoneId(),
    selectedSpeakerId: loadSelectedSpeakerId(),
    monitoringEnabled: loadMonitoringEnabled(),
    deviceSetupOpen: false,
    screenPickerOpen: false,
    screenSources: [],
    pendingCaptureKind: null,
    screenShareMode: 'focusContent',
    screenShareSound: true,
  }),
};
