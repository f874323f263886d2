/** The other programs that hold a microphone, or a camera, right now. Empty also where nobody can tell. */
export type DeviceUsers = { users: string[] };
