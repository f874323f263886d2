/*
 * Compares a quiet spell with a flood of chat comments during a broadcast: frame timing, delay of
 * the page's thread, time until a comment is drawn, and memory. The page runs its two phases by
 * itself and keeps the result in a promise on its window, while the test outside sleeps along with
 * it, reads the kernel's and the processes' figures and starts the audience between the phases.
 * The driver is detached for that time and comes back to collect the promise, so the waits on both
 * sides must stay in step.
 */
import { readFileSync } from 'node:fs';
import { loadavg } from 'node:os';
import { setTimeout as sleep } from 'node:timers/promises';
import { addRtmpServer, goVero } from '../harness/broadcast';
import { addCamera, fakeCameras } from '../harness/cameras';
import { pageMegabytes, runtimeOf, type StudioInPage, take } from '../harness/program';
import { startSignedIn } from '../harness/signedIn';
import { type Computer, test } from '../harness/studio';
import { frameFigures, megabytesOf, percentile } from './figures';

const minutes = Number(process.env.SOAK_MINUTES ?? 10);
const COMMENTS_PER_SECOND = 100;
const QUIET_SECONDS = 30;
const WARM_UP_MS = 10_000;
const LOOKS_PER_MINUTE = 12;

/**
 * One list of milliseconds for each name; the arrivals are points in time, the other two are
 * durations.
 */
type Phase = Record<'arrivals' | 'pageDelays' | 'untilShown', number[]>;
type Measured = typeof window & { phases?: Promise<Phase[]> };

/**
 * Runs in the page, one phase after another. A worker times the frames, so that a busy page does not count as a late
 * frame.
 */
const measureInPage = ({ program, store }: StudioInPage, given: { afterMs: number; phaseSeconds: number[] }) => {
  // An empty message asks the worker for its list and clears it; any other carries the stream to
  // read. The handler is asynchronous, so such a request is answered while the loop is still
  // waiting for frames.
  const timing = `let arrivals = [];
  onmessage = async ({ data }) => {
    if (!data) { postMessage(arrivals); arrivals = []; return; }
    for await (const frame of data) { arrivals.push(performance.now()); frame.close(); }
  };`;
  const phase = async (worker: Worker, seconds: number): Promise<Phase> => {
    // The handler is replaced at each call, so a second request must not be sent before the first
    // is answered.
    const arrivalsSoFar = () =>
      new Promise<number[]>((done) => {
        worker.onmessage = ({ data }) => done(data);
        worker.postMessage(undefined);
      });
    // Throws away the arrivals from before this phase, which would otherwise count towards it.
    await arrivalsSoFar();
    const pageDelays: number[] = [];
    const untilShown: number[] = [];
    let known = store.getState().chatArrivals;
    const observer = new MutationObserver(() => {
      const { chatData, chatArrivals } = store.getState();
      // Reads the list as newest first. If 40 arrivals were known and there are now 43, index 2 is
      // the 41st, the one that has waited longest. Without a new arrival the index is -1, which
      // finds nothing, and no time is noted.
      const oldest = chatData[chatArrivals - known - 1];
      known = chatArrivals;
      // A message channel gets its turn once the frame has been drawn.
      const { port1, port2 } = new MessageChannel();
      port1.onmessage = () => oldest && untilShown.push(Date.now() - oldest.timestamp);
      // The drawing of the frame follows this callback, so a time taken right here would leave it
      // out.
      requestAnimationFrame(() => port2.postMessage(undefined));
    });
    const list = document.querySelector('[aria-label="Vero chat messages"]');
    if (list) observer.observe(list, { childList: true, subtree: true });
    // Each round asks for a pause of 10 ms and notes what came on top: waking after 14 ms counts
    // as 4, the time for which the thread was busy with something else.
    for (const end = performance.now() + seconds * 1000; performance.now() < end; ) {
      const due = performance.now() + 10;
      await new Promise((later) => setTimeout(later, 10));
      pageDelays.push(performance.now() - due);
    }
    observer.disconnect();
    return { arrivals: await arrivalsSoFar(), pageDelays, untilShown };
  };
  const measure = async () => {
    const { track } = program.createProgramRenderer({ width: 1920, height: 1080, fps: 30 });
    const frames = new MediaStreamTrackProcessor({ track, maxBufferSize: 8 }).readable;
    const worker = new Worker(URL.createObjectURL(new Blob([timing])));
    // The stream is transferred, not copied, so from here on the worker alone reads and closes the
    // frames.
    worker.postMessage(frames, [frames]);
    const phases: Phase[] = [];
    for (const seconds of given.phaseSeconds) phases.push(await phase(worker, seconds));
    return phases;
  };
  // Kept on the window and not returned, so that the driver's call ends at once and the
  // measurement survives its leaving.
  (window as Measured).phases = new Promise((later) => setTimeout(later, given.afterMs)).then(measure);
};

/** How long the page's thread has worked so far, and how long it has waited for a processor. */
const threadOf = (computer: Computer): { workedMs: number; waitedMs: number } => {
  const threads = computer
    .processes()
    .filter(({ command }) => command.includes('--type=renderer'))
    .map(({ id }) => readFileSync(`/proc/${id}/schedstat`, 'utf8').split(' ').map(Number));
  // The first two numbers of the kernel's file are nanoseconds at work and nanoseconds in the
  // queue for a processor. The renderer that has worked longest is taken to be the Studio's page.
  const [worked = 0, waited = 0] = threads.sort(([one = 0], [other = 0]) => other - one)[0] ?? [];
  return { workedMs: worked / 1e6, waitedMs: waited / 1e6 };
};

test(`chat: ${COMMENTS_PER_SECOND} comments a second`, { timeout: (minutes + 5) * 60_000 }, async ({ computer }) => {
  // Taken before anything is started, so that it shows the load from other programs.
  const [othersLoad] = loadavg();
  const { page, service, studio } = await startSignedIn(computer, fakeCameras());
  const runtime = await runtimeOf(page);
  await addCamera(page);
  await page.getByRole('switch', { name: 'Show in the picture' }).click();
  await take(page);
  await (await addRtmpServer(page, computer, 'Bench')).listen();
  await goVero(page);
  const streamId = await runtime.evaluate(({ store }) => store.getState().veroStreamId);
  const phaseSeconds = [QUIET_SECONDS, minutes * 60];
  await runtime.evaluate(measureInPage, { afterMs: WARM_UP_MS, phaseSeconds });
  // A driver that is attached gets a copy of every message on the page's sockets.
  await page.context().browser()?.close();
  // As long as the page waits before its first phase, so that this reading falls on its beginning.
  // The next one, 30 seconds later, falls on the change to the second phase.
  await sleep(WARM_UP_MS);
  const threads = [threadOf(computer)];
  await sleep(QUIET_SECONDS * 1000);
  threads.push(threadOf(computer));

  await service.playAudience(streamId, { commentsPerSecond: COMMENTS_PER_SECOND, gifts: true, emotes: true });
  // Garbage comes and goes, so the minimum of a minute shows how much memory is really held.
  const held: { page: number; all: number }[] = [];
  for (let minute = 1; minute <= minutes; minute += 1) {
    const looks: { page: number; all: number }[] = [];
    while (looks.length < LOOKS_PER_MINUTE) {
      // Twelve looks in a minute, 5 seconds apart.
      await sleep(60_000 / LOOKS_PER_MINUTE);
      looks.push({
        page: pageMegabytes(computer),
        all: megabytesOf(computer.processes().map(({ id }) => id)),
      });
    }
    held.push({ page: Math.min(...looks.map((one) => one.page)), all: Math.min(...looks.map(({ all }) => all)) });
  }
  threads.push(threadOf(computer));
  await service.playAudience(streamId, {});
  await sleep(2000);
  // The earlier page object went with the connection, so all pages are asked anew, and the one
  // that holds phases is the one measured.
  const pages = (await studio.page()).context().pages();
  const results = await Promise.all(pages.map((one) => one.evaluate(() => (window as Measured).phases)));
  const [quiet, busy] = results.find(Boolean) ?? [];
  if (!quiet || !busy) throw new Error('The page has lost its measurement.');

  // A missing value becomes NaN through the default, and NaN is printed as a dash.
  const column = (value = Number.NaN): string => (Number.isNaN(value) ? '-' : value.toFixed(1)).padStart(9);
  const figuresOf = ({ arrivals, pageDelays, untilShown }: Phase) => ({
    ...frameFigures(arrivals),
    'page thread late, 99th percentile, ms': percentile(pageDelays, 0.99),
    'page thread late, at worst, ms': percentile(pageDelays, 1),
    'from the service to the screen, median, ms': percentile(untilShown, 0.5),
    'from the service to the screen, at worst, ms': percentile(untilShown, 1),
  });
  // Difference of two neighbouring readings over the length of the phase between them: 6,000 ms of
  // work in 30 seconds make 200 ms a second, where 1,000 would be a thread that never rests.
  const eachSecond = (name: keyof (typeof threads)[number]) =>
    phaseSeconds.map((length, index) => ((threads[index + 1]?.[name] ?? 0) - (threads[index]?.[name] ?? 0)) / length);
  const worked = eachSecond('workedMs');
  const waited = eachSecond('waitedMs');
  const before = figuresOf(quiet);
  const during = figuresOf(busy) as Record<string, number>;
  console.info(
    [
      `${`1080p30, ${minutes} min, load before: ${othersLoad?.toFixed(1)}`.padEnd(48)}    quiet     chat`,
      ...Object.entries(before).map(([name, value]) => `${name.padEnd(48)}${column(value)}${column(during[name])}`),
      `${'page thread at work, ms a second'.padEnd(48)}${worked.map(column).join('')}`,
      `${'page thread waiting for a processor, ms a second'.padEnd(48)}${waited.map(column).join('')}`,
      ...[1, minutes - 1].flatMap((index) => {
        const { page: ofPage, all } = held[index] ?? {};
        return `memory in minute ${index + 1}, MB: page ${ofPage?.toFixed()}, all processes ${all?.toFixed()}`;
      }),
    ].join('\n'),
  );
});
