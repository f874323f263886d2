import type { Served } from './served';

type Device = { name: string; index: number };
/** The device on which a stream began. `elsewhere` is the other device on which it was last seen. */
type Home = Device & { elsewhere?: string };

const DIRECTIONS = [
  { streams: 'Sink Input', devices: 'Sink', command: 'move-sink-input' },
  { streams: 'Source Output', devices: 'Source', command: 'move-source-output' },
] as const;

/**
 * Finds streams that the sound server has moved to another device: because theirs was unplugged, or because a new
 * device became the default, as a headset may when it is plugged in. The program that opened the device is not told.
 * Returns the commands that move these streams back. A stream that the operator moved in the system's mixer stays
 * there.
 */
export const createStrayFinder = () => {
  const homes = new Map<string, Home>();

  return (served: readonly Served[], defaults: readonly string[], isOurs: (stream: Served) => boolean): string[][] =>
    DIRECTIONS.flatMap(({ streams, devices, command }) => {
      const present = served
        .filter(({ kind }) => kind === devices)
        .map(({ index, field }): Device => ({ index, name: field('Name') ?? '' }));
      return served.flatMap((stream): string[][] => {
        const current = present.find(({ index }) => index === Number(stream.field(devices)));
        if (stream.kind !== streams || !current || !isOurs(stream)) return [];
        const key = `${streams} ${stream.index}`;
        const home: Home = homes.get(key) ?? current;
        const own = present.find(({ name }) => name === home.name);
        // While its device is unplugged, a stream stays where the server has put it.
        if (!own) return [];
        const isStray = own !== current && (own.index !== home.index || defaults.includes(current.name));
        // The default device may have changed after it was read. So a move counts as the operator's only when it is
        // seen twice.
        const isMoved = own !== current && !isStray && home.elsewhere === current.name;
        homes.set(key, isMoved ? current : { ...own, ...(own !== current && !isStray && { elsewhere: current.name }) });
        return isStray ? [[command, String(stream.index), home.name]] : [];
      });
    });
};
