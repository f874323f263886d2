import { call, event, openCall, shapedCall } from '../declaration';

/** The other programs that are using a microphone or a camera. Also empty when this cannot be found out. */
export type DeviceUsers = { users: string[] };

/** A microphone or an output by its label, and its position among those with the same label. */
export type NamedDevice = { kind: 'audioinput' | 'audiooutput'; label: string; place: number };

/** A device by its label, and where it is plugged in, such as "1-2:1.0" for a USB port. */
export type PluggedDevice = { kind: 'videoinput' | 'audioinput' | 'audiooutput'; label: string; port: string };

export const devices = {
  domain: 'devices',
  members: {
    list: openCall(),
    microphoneUsers: call<undefined, DeviceUsers>(),
    cameraUsers: shapedCall<[], 'webcam', DeviceUsers>(() => 'webcam', 'devices:microphone-users'),
    /** The devices that the system uses when nothing is chosen; `null` when no sound server answers. */
    defaultSoundDevices: call<undefined, NamedDevice[] | null>(),
    /** The devices that have a port. Those with the same label come in the order in which browsers list them. */
    pluggedDevices: call<undefined, PluggedDevice[]>(),
    /** The outputs that only their wearer hears. */
    headphones: call<undefined, NamedDevice[]>(),
    /** These devices have just been unplugged. */
    onSoundDevicesPulled: event<NamedDevice[]>(),
    onSoundDevicesChanged: event(),
  },
};
