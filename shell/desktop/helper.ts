/**
 * The capture helper, a process of its own for each job: pictures of a few megabytes never hold up the host's event
 * loop, and whatever it asked of the X server is undone by its end.
 */

import { once } from 'node:events';
import { connectToDisplay, type XConnection } from '../x11/connection';
import type { Rectangle } from '../x11/displays';
import type { AreaChange, StillsAnswer, StillsJob, StreamAnswer, StreamJob } from './jobs';
import { createPixelReader } from './pixels';
import { iconOf, stillOf } from './stillPictures';
import { serveStream } from './stream';
import { displaySurface, openSurface, type Surface, windowSurface } from './surface';

const LONGEST_ICON_WORDS = 512 * 1024;

const end = (failure?: unknown) => {
  if (failure) console.error(failure instanceof Error ? failure.message : failure);
  process.exit(failure ? 1 : 0);
};

const takeStills = async (connection: XConnection, { targets, size, withIcons }: StillsJob): Promise<StillsAnswer> => {
  const readPixels = await createPixelReader(connection);
  const thumbnailOf = async (surface: Surface | undefined) => {
    const view = await surface?.view();
    if (!view?.pixels) return undefined;
    const { width, height, pixels: place } = view;
    const pixels = await readPixels(place.drawable, { x: place.x, y: place.y, width, height });
    return stillOf({ width, height, pixels, hasAlpha: false }, size);
  };

  // A source that gives no picture is listed without one.
  const without = () => undefined;
  const surfaces = await Promise.all(targets.map((target) => openSurface(connection, target).catch(without)));
  const stills: StillsAnswer = [];
  for (const [index, target] of targets.entries()) {
    const icons =
      withIcons && 'window' in target
        ? await connection.property(target.window, '_NET_WM_ICON', LONGEST_ICON_WORDS).catch(without)
        : undefined;
    stills.push({ thumbnail: await thumbnailOf(surfaces[index]).catch(without), icon: icons && iconOf(icons.data) });
  }
  return stills;
};

const startStream = async (connection: XConnection, job: StreamJob): Promise<StreamAnswer> => {
  const { target } = job;
  let area: Rectangle | undefined = 'area' in target ? target.area : undefined;
  process.on('message', (change: AreaChange) => {
    area = change.area;
  });
  const surface =
    'window' in target ? await windowSurface(connection, target.window) : displaySurface(connection, () => area);
  return { port: await serveStream(connection, surface, job, end) };
};

process.on('disconnect', () => end());
try {
  const [[job], connection] = await Promise.all([
    once(process, 'message') as Promise<[StillsJob | StreamJob]>,
    connectToDisplay(),
  ]);
  connection.client.on('end', () => end('The display has closed.'));
  process.send?.(job.kind === 'stills' ? await takeStills(connection, job) : await startStream(connection, job));
} catch (error) {
  end(error);
}
