/**
 * Reads the sound of all DAWs in one separate process, so that it never waits for the host's event loop. It reports the
 * plug-ins to the host, and opens a socket for each channel that plays one of them.
 */

import { readdirSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import type { DawInstance } from '../../bridge/devices/dawAudio';
import { messageOf } from '../../bridge/reading';
import { openSoundSocket } from '../sound/soundSocket';
import { betweenBlocks } from './betweenBlocks';
import { createFeed } from './feed';
import type { FromDawHelper, ToDawHelper } from './registerDawAudio';
import { openRing, type Ring, type RingHead } from './ring';

/** In addition to the time that `betweenBlocks` takes. */
const READS_EVERY_MS = 8;
const LOOKS_EVERY_MS = 500;
const SILENT_AFTER_MS = 1000;
/**
 * The name has no path separators, so joining it to `folder` stays inside that folder.
 */
const RING_NAME = /^[\w.-]{1,80}\.ring$/;

const { folder, origin }: { folder: string; origin: string } = JSON.parse(process.argv[2] ?? '');

type Channel = { feed: ReturnType<typeof createFeed>; close: () => void };
type Known = {
  ring: Ring;
  head?: RingHead;
  channels: Set<Channel>;
  written: number;
  /** When new sound last arrived. */
  grewAtMs: number;
  /**
   * Set by the feeds in `pump`, and read by `inspect`, which then shows a playing DAW as silent.
   */
  isTooFast: boolean;
  state: DawInstance['state'];
};
const rings = new Map<string, Known>();
/** Each damaged ring is reported once. */
const damaged = new Set<string>();
let told = '';

const tell = (message: FromDawHelper) => process.send?.(message);

/**
 * Signal 0 delivers nothing and only tests whether the process exists. EPERM means that it exists
 * but may not be signalled by this user, so it counts as running.
 */
const isRunning = (processId: number): boolean => {
  try {
    return process.kill(processId, 0);
  } catch (error) {
    return (error as NodeJS.ErrnoException).code === 'EPERM';
  }
};

/**
 * The ring leaves the map before its channels close, so a report made during closing no longer
 * lists it. An unknown id does nothing, which `guarded` needs when opening the ring has failed.
 */
const leave = (id: string) => {
  const known = rings.get(id);
  rings.delete(id);
  for (const channel of known?.channels ?? []) channel.close();
  known?.ring.close();
};

/** If one plug-in's ring fails, the others are still heard. */
const guarded = (id: string, act: () => void) => {
  try {
    act();
  } catch (error) {
    leave(id);
    if (!damaged.has(id)) tell({ log: `The sound of a DAW cannot be read (${id}): ${messageOf(error)}.` });
    damaged.add(id);
  }
};

/**
 * If no head can be read at this moment, the previous one stays in use. It is undefined only until
 * the first successful read.
 */
const readHead = (known: Known) => {
  known.head = known.ring.readHead() ?? known.head;
  return known.head;
};

/**
 * Sends a message only when something differs from the last one, so it can be called after every
 * change. Rings without a head are left out. Two plug-ins in one process give its id twice, and
 * the host receives it once.
 */
const report = () => {
  const all = [...rings].filter(([, { head }]) => head);
  const instances = all.map(([id, { head, state }]) => ({
    id,
    hostProcessName: head?.daw ?? '',
    trackName: head?.track ?? '',
    sampleRate: head?.rate ?? 0,
    state,
  }));
  const feeding = all.flatMap(([, { head, channels }]) => (head && channels.size > 0 ? head.processId : []));
  const now = JSON.stringify([instances, feeding]);
  if (now !== told) tell({ instances, feeding: [...new Set(feeding)] });
  told = now;
};

const inspect = (id: string) => {
  const known: Known = rings.get(id) ?? {
    ring: openRing(join(folder, id)),
    channels: new Set(),
    written: -1,
    grewAtMs: 0,
    isTooFast: false,
    state: 'stopped',
  };
  // Stored before the head is read, so that `leave` can find and close the ring if reading throws.
  rings.set(id, known);
  const head = readHead(known);
  if (!head) return;
  if (!isRunning(head.processId)) {
    leave(id);
    // The process has ended. A later process may get the same id.
    rmSync(join(folder, id), { force: true });
    return;
  }
  // `written` starts at -1, so the first head counts as growth. A playing DAW is therefore
  // 'playing' at first, and turns 'silent' once the number has stood still for 1000 ms.
  if (head.written !== known.written) known.grewAtMs = performance.now();
  known.written = head.written;
  const isSounding = performance.now() - known.grewAtMs < SILENT_AFTER_MS && !known.isTooFast;
  known.state = !head.isPlaying ? 'stopped' : isSounding ? 'playing' : 'silent';
};

const look = () => {
  const files = readdirSync(folder, { withFileTypes: true });
  const found = new Set(files.flatMap((file) => (file.isFile() && RING_NAME.test(file.name) ? file.name : [])));
  for (const id of rings.keys()) if (!found.has(id)) leave(id);
  // A damaged ring is not opened again while its file exists. Once the file has gone, a new one
  // with the same name gets a fresh try.
  for (const id of damaged) if (!found.has(id)) damaged.delete(id);
  for (const id of found) if (!damaged.has(id)) guarded(id, () => inspect(id));
  report();
};

const heard = () => [...rings].filter(([, { channels }]) => channels.size > 0);

const pump = async () => {
  // `heard` is evaluated again after the reads, because a ring that fails is removed by `guarded`.
  // The joined numbers change as soon as one plug-in writes, and `betweenBlocks` waits for two
  // equal results.
  await betweenBlocks(() => {
    for (const [id, known] of heard()) guarded(id, () => readHead(known));
    return heard()
      .map(([, { head }]) => head?.written)
      .join();
  });
  // One time for all plug-ins, so that related tracks are sent together.
  const nowMs = performance.now();
  for (const [id, known] of heard())
    guarded(id, () => {
      const { head, channels } = known;
      for (const { feed } of channels) known.isTooFast = head ? feed.pump(head, nowMs) : false;
    });
};
/**
 * Each pass is awaited before the next sleep, so two passes never overlap and no feed is pumped
 * twice at once.
 */
const keepPumping = async (): Promise<never> => {
  for (;;) {
    await sleep(READS_EVERY_MS);
    if (heard().length > 0) await pump();
  }
};

const connect = async (id: string): Promise<string | undefined> => {
  // Looks at once, so that a plug-in that appeared since the last regular look can be connected
  // too.
  look();
  const known = rings.get(id);
  if (!known) return undefined;
  let channel: Channel | undefined;
  return openSoundSocket({
    origin,
    connected: (reader) => {
      // The ring may have been closed, or opened anew under the same id, before the reader
      // connects. Comparing the object itself catches both cases, where comparing the id would
      // miss the second.
      if (rings.get(id) !== known) return reader.close();
      channel = { feed: createFeed(known.ring, reader), close: reader.close };
      known.channels.add(channel);
      report();
    },
    gone: () => {
      if (channel) known.channels.delete(channel);
      report();
    },
  });
};

process.on('message', async ({ request, instanceId }: ToDawHelper) => {
  // A failure becomes an undefined address, so the host still gets an answer that carries its
  // request number.
  const address = await connect(instanceId).catch(() => undefined);
  tell({ request, address });
});
look();
setInterval(look, LOOKS_EVERY_MS);
void keepPumping();
