import type { XConnection } from '../x11/connection';
import { watchDamage } from './damage';
import type { Size, Still, StillsAnswer, StillsJob, Target } from './jobs';
import { createPixelReader } from './pixels';
import { iconOf, stillOf } from './stillPictures';
import { openSurface } from './surface';

const LONGEST_ICON_WORDS = 512 * 1024;

type Look = (room: Size) => Promise<StillsAnswer[number]>;

/** A source that cannot be captured is listed without a thumbnail. */
const without = () => undefined;

/** Takes thumbnails, job after job. A source that has not been painted since its last one is not read again. */
export const createStillTaker = async (connection: XConnection) => {
  const readPixels = await createPixelReader(connection);
  const looks = new Map<string, Look | undefined>();

  const iconOfWindow = async (window: number) =>
    iconOf((await connection.property(window, '_NET_WM_ICON', LONGEST_ICON_WORDS)).data);

  const follow = async (target: Target): Promise<Look> => {
    const surface = await openSurface(connection, target);
    const takeDamage = await watchDamage(connection, surface);
    let untoldIcon = 'window' in target ? await iconOfWindow(target.window).catch(without) : undefined;
    let isTold = false;

    const newThumbnail = async (room: Size): Promise<Still | undefined> => {
      const [painted, view] = await Promise.all([takeDamage(), surface.view()]);
      if (painted.length > 0) isTold = false;
      if (isTold || !view?.pixels) return undefined;
      const { width, height, pixels: place } = view;
      const pixels = await readPixels(place.drawable, { x: place.x, y: place.y, width, height });
      isTold = true;
      return stillOf({ width, height, pixels, hasAlpha: false }, room);
    };

    return async (room) => {
      const icon = untoldIcon;
      untoldIcon = undefined;
      return { thumbnail: await newThumbnail(room).catch(without), icon };
    };
  };

  const lookOf = async (target: Target) => {
    const key = JSON.stringify(target);
    if (!looks.has(key)) looks.set(key, await follow(target).catch(without));
    return looks.get(key);
  };

  return async ({ targets, size }: StillsJob): Promise<StillsAnswer> => {
    const stills: StillsAnswer = [];
    // New windows repaint in parallel. Their pixels are then read one after the other, through the same memory.
    for (const look of await Promise.all(targets.map(lookOf))) stills.push((await look?.(size)) ?? {});
    return stills;
  };
};
