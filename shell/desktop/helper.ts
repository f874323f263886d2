/**
 * The capture helper. Each capture, and each series of thumbnails, has its own process: pictures of several megabytes
 * then never block the host's event loop, and the X server undoes all its requests when the process ends.
 */

import { once } from 'node:events';
import { connectToDisplay, type XConnection } from '../x11/connection';
import type { Rectangle } from '../x11/displays';
import type { AreaChange, StillsJob, StreamAnswer, StreamJob } from './jobs';
import { createStillTaker } from './stills';
import { serveStream } from './stream';
import { displaySurface, windowSurface } from './surface';

const end = (failure?: unknown) => {
  if (failure) console.error(failure instanceof Error ? failure.message : failure);
  process.exit(failure ? 1 : 0);
};

const serveStills = async (connection: XConnection, first: StillsJob) => {
  const takeStills = await createStillTaker(connection);
  const answer = (job: StillsJob) => takeStills(job).then((stills) => process.send?.(stills), end);
  process.on('message', answer);
  await answer(first);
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
  if (job.kind === 'stills') await serveStills(connection, job);
  else process.send?.(await startStream(connection, job));
} catch (error) {
  end(error);
}
