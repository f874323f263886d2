/** The other programs that hold a microphone, or a camera, right now. Empty also where nobody can tell. */
export type DeviceUsers = { users: string[] };

/** A microphone or an output by its label, and its place among those of the same label. */
export type NamedDevice = { kind: 'audioinput' | 'audiooutput'; label: string; place: number };
