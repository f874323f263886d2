import { call, event, openCall, shapedCall } from '../declaration';

/** The other programs that hold a microphone, or a camera, right now. Empty also where nobody can tell. */
export type DeviceUsers = { users: string[] };

/** A microphone or an output by its label, and its place among those of the same label. */
export type NamedDevice = { kind: 'audioinput' | 'audiooutput'; label: string; place: number };

export const devices = {
  domain: 'devices',
  members: {
    list: openCall(),
    microphoneUsers: call<undefined, DeviceUsers>(),
    cameraUsers: shapedCall<[], 'webcam', DeviceUsers>(() => 'webcam', 'devices:microphone-users'),
    /** What the system takes when nothing is chosen. Null where no sound server answers. */
    defaultSoundDevices: call<undefined, NamedDevice[] | null>(),
    /** They have been pulled this moment. */
    onSoundDevicesPulled: event<NamedDevice[]>(),
    onSoundDevicesChanged: event(),
  },
};
