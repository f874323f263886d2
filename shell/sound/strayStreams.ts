import type { Served } from './served';

type Device = { name: string; index: number };
/** Where a stream belongs: the device on which it began. `elsewhere`: where it was the last time, if not there. */
type Home = Device & { elsewhere?: string };

const DIRECTIONS = [
  { streams: 'Sink Input', devices: 'Sink', command: 'move-sink-input' },
  { streams: 'Source Output', devices: 'Source', command: 'move-source-output' },
] as const;

/**
 * The sound server hands a stream to another device when its own is pulled, and leaves it there; or when another device
 * becomes the default, as a headset may by being plugged in. The program that opened the device hears nothing of it.
 * Gives the orders that bring such streams back. What a hand has moved in the system's mixer belongs where it is.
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
        // While its device is away, a stream waits wherever the server has put it.
        if (!own) return [];
        const isStray = own !== current && (own.index !== home.index || defaults.includes(current.name));
        // The default may have changed since it was asked for, so a hand is believed at the second look.
        const isMoved = own !== current && !isStray && home.elsewhere === current.name;
        homes.set(key, isMoved ? current : { ...own, ...(own !== current && !isStray && { elsewhere: current.name }) });
        return isStray ? [[command, String(stream.index), home.name]] : [];
      });
    });
};
