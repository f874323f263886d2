import { createHash } from 'node:crypto';
import type { Property, RandR } from 'x11';
import { createSignal, type Listen } from '../signal';
import { answerOf, type XConnection } from './connection';

export type Rectangle = { x: number; y: number; width: number; height: number };
export type Display = {
  /** The connector and the monitor at it: another monitor at the same connector is another display. */
  id: string;
  connector: string;
  bounds: Rectangle;
  workArea: Rectangle;
  /** It has the desktop's panels, and new windows open there. */
  isPrimary: boolean;
};
export type Displays = { list: () => Display[]; onChanged: Listen };

export const intersection = (one: Rectangle, other: Rectangle): Rectangle => {
  const x = Math.max(one.x, other.x);
  const y = Math.max(one.y, other.y);
  return {
    x,
    y,
    width: Math.max(0, Math.min(one.x + one.width, other.x + other.width) - x),
    height: Math.max(0, Math.min(one.y + one.height, other.y + other.height) - y),
  };
};

/** If the system names no primary display, it is the one at the desktop's origin. */
const withPrimary = (displays: Display[]): Display[] => {
  const primary =
    displays.find(({ isPrimary }) => isPrimary) ??
    displays.find(({ bounds }) => bounds.x === 0 && bounds.y === 0) ??
    displays[0];
  return displays.map((display) => ({ ...display, isPrimary: display === primary }));
};

const ANY_TYPE = 0;
/** The part of a monitor's description with its maker, model and serial number, in words of four bytes. */
const DESCRIPTION_WORDS = 32;

/** The active displays. The list is kept up to date, so a window can be placed without waiting. */
export const watchDisplays = async (connection: XConnection): Promise<Displays> => {
  const { client, root } = connection;
  const randr = await connection.extension<RandR>('randr');
  await answerOf((answer) => randr.QueryVersion(1, 3, answer));

  const readWorkArea = async (): Promise<Rectangle | undefined> => {
    const { data } = await connection.property(root, '_NET_WORKAREA');
    if (data.length < 16) return undefined;
    const [x = 0, y = 0, width = 0, height = 0] = [0, 4, 8, 12].map((offset) => data.readUInt32LE(offset));
    return { x, y, width, height };
  };

  const edid = await connection.atom('EDID');
  /** Empty for a monitor that does not describe itself. */
  const markOf = async (output: number): Promise<string> => {
    const { data } = await answerOf<Pick<Property, 'data'>>((answer) =>
      randr.GetOutputProperty(output, edid, ANY_TYPE, 0, DESCRIPTION_WORDS, false, false, answer),
    );
    return data.length > 0 ? `-${createHash('sha256').update(data).digest('hex').slice(0, 8)}` : '';
  };

  const read = async (): Promise<Display[]> => {
    const { outputs } = await answerOf<{ outputs: number[] }>((answer) =>
      randr.GetScreenResourcesCurrent(root, answer),
    );
    const [workArea, primary] = await Promise.all([
      readWorkArea(),
      answerOf<number>((answer) => randr.GetOutputPrimary(root, answer)),
    ]);
    const displays = await Promise.all(
      outputs.map(async (output): Promise<Display | undefined> => {
        const { crtc, name } = await answerOf<{ crtc: number; name: string }>((answer) =>
          randr.GetOutputInfo(output, 0, answer),
        );
        if (!crtc) return undefined;
        const { x, y, width, height } = await answerOf<Rectangle>((answer) => randr.GetCrtcInfo(crtc, 0, answer));
        const bounds = { x, y, width, height };
        return {
          id: name + (await markOf(output)),
          connector: name,
          bounds,
          workArea: workArea ? intersection(bounds, workArea) : bounds,
          isPrimary: output === primary,
        };
      }),
    );
    return withPrimary(displays.filter((display) => display !== undefined));
  };

  let displays = await read();
  const changed = createSignal();
  const workAreaAtom = await connection.atom('_NET_WORKAREA');
  randr.SelectInput(root, 1);
  connection.onEvent(async (event) => {
    const moved = event.name === 'RRScreenChangeNotify';
    if (!moved && !(event.name === 'PropertyNotify' && event.wid === root && event.atom === workAreaAtom)) return;
    displays = await read().catch(() => displays);
    changed.emit();
  });
  client.on('end', () => {
    displays = [];
  });
  return { list: () => displays, onChanged: changed.listen };
};
