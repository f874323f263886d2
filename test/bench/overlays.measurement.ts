/*
 * Measures what web page overlays cost during a broadcast. Processor time is taken with a camera
 * alone, then with two still pages, then with a moving page on top; nothing is removed in between,
 * so the three readings build on each other and must keep their order. Afterwards watchPaintings
 * reads the program itself, where the moving page has written its clock, to learn how many
 * paintings arrive and how old they are. The results are printed as a table and not judged.
 */
import { loadavg } from 'node:os';
import { setTimeout as sleep } from 'node:timers/promises';
import { addCamera, fakeCameras } from '../harness/cameras';
import { type StudioInPage, take } from '../harness/program';
import { startSignedIn } from '../harness/signedIn';
import { eventually, test } from '../harness/studio';
import { serveWebPages } from '../harness/webPages';
import { frameFigures, percentile, processorSeconds } from './figures';
import { putOnAir } from './onAir';

const SECONDS = 12;
const FPS = 30;
const SETTLED_AFTER_MS = 5000;

/** Above the moving lower third, the page writes the time of each painting: 12 bits, white for 1. */
const BITS = 12;
/**
 * Twelve cells of 160 pixels fill the 1920 pixels of the program's width. In the reader's view,
 * which is a quarter of that size, a cell is 40 pixels wide.
 */
const CELL = 160;
/**
 * The time wraps at 4096 ms because it has 12 bits. Dividing by 652 makes one turn of the sine
 * last about as long (2π × 652 ≈ 4096), so the lower third does not jump at the wrap.
 */
const MOVING = `<canvas id="time" width="${BITS * CELL}" height="60" style="position: absolute; top: 800px"></canvas>
  <div id="third" style="position: absolute; top: 880px; left: 300px; width: 1100px; height: 140px; padding: 20px;
    background: rgba(20, 30, 90, .7); color: #fff; font: 80px sans-serif">Harbour Nights</div>
  <script>
    tell('began');
    const cells = time.getContext('2d');
    const paint = () => {
      const now = Date.now() % 4096;
      for (let bit = 0; bit < ${BITS}; bit += 1) {
        cells.fillStyle = (now >> bit) & 1 ? '#fff' : '#000';
        cells.fillRect(bit * ${CELL}, 0, ${CELL}, 60);
      }
      third.style.transform = 'translateX(' + 300 * Math.sin(now / 652) + 'px)';
      requestAnimationFrame(paint);
    };
    paint();
  </script>`;
const STILL = `<h1 style="margin: 40px; color: #fff; font: 90px sans-serif">Score 2 : 1</h1><script>tell('began')</script>`;

/** Runs in the page: notes when frames of the program arrived, and how old the newest painting in them was. */
const watchPaintings = async ({ program }: StudioInPage, given: { fps: number; seconds: number; bits: number }) => {
  const view = program.createProgramRenderer({ width: 480, height: 270, fps: given.fps });
  const reader = new MediaStreamTrackProcessor({ track: view.track, maxBufferSize: 8 }).readable.getReader();
  const pixels = new Uint8Array(480 * 270 * 4);
  const arrivals: number[] = [];
  const delays: number[] = [];
  // No painted time is negative, so the first frame counts as a new painting.
  let shown = -1;
  while (arrivals.length < given.fps * given.seconds) {
    const { value } = await reader.read();
    if (!value) break;
    arrivals.push(value.timestamp / 1000);
    await value.copyTo(pixels, { format: 'RGBA' });
    // An open frame keeps its place in the small buffer of the track, so each one is closed as
    // soon as its pixels are copied.
    value.close();
    // Row 207 crosses the canvas, whose rows 800 to 860 become 200 to 215 here, and 20 is the
    // middle of a cell. Bit 3 is read at pixel 207 × 480 + 140 = 99500, byte 398000, which is its
    // red part.
    const isSet = (bit: number) => (pixels[(207 * 480 + bit * 40 + 20) * 4] ?? 0) > 128;
    const painted = Array.from({ length: given.bits }, (_none, bit) => (isSet(bit) ? 2 ** bit : 0)).reduce(
      (sum, part) => sum + part,
    );
    // A painting that stays for several frames counts once. Adding 4096 keeps the age right across
    // a wrap: painted at 4090 and seen at 30 gives 36 ms. Ages of 4096 ms or more cannot be told
    // from shorter ones.
    if (painted !== shown) delays.push((Date.now() + 4096 - painted) % 4096);
    shown = painted;
  }
  view.stop();
  return { arrivals, delays };
};

test('overlays', async ({ computer }) => {
  const [load] = loadavg();
  const web = await serveWebPages({ '/moving': MOVING, '/still': STILL });
  const cameras = fakeCameras(1);
  // The list given below replaces that of the cameras, so both lists have to be joined here.
  const browserSwitches = [...(cameras.browserSwitches ?? []), ...web.browserSwitches];
  const { page } = await startSignedIn(computer, { ...cameras, browserSwitches });
  const runtime = await putOnAir(page, computer, FPS, addCamera);

  // The mean number of busy cores: 18 processor seconds within 12 seconds are 1.5. The processes
  // are listed after the pause, so those started by the latest overlay are included.
  const cores = async () => {
    await sleep(SETTLED_AFTER_MS);
    const ids = computer.processes().map(({ id }) => id);
    const before = processorSeconds(ids);
    await sleep(SECONDS * 1000);
    return (processorSeconds(ids) - before) / SECONDS;
  };
  const show = async (...paths: string[]) => {
    const began = web.told.length;
    for (const path of paths)
      await runtime.evaluate(({ actions }, url) => actions.addWebOverlaySource({ url }), web.address(path));
    await eventually(() => web.told.length === began + paths.length, Boolean, 60_000);
    await take(page);
  };

  const alone = await cores();
  await show('/still', '/still');
  const withStills = await cores();
  await show('/moving');
  const withMoving = await cores();
  // Runs after the last reading of processor time, so that reading frames back does not add to it.
  const { arrivals, delays } = await runtime.evaluate(watchPaintings, { fps: FPS, seconds: SECONDS, bits: BITS });
  const rounded = (value: number) => Math.round(value * 10) / 10;
  console.table({
    'program, frames a second': rounded(frameFigures(arrivals)['program, frames a second']),
    'moving page, frames a second': rounded(delays.length / SECONDS),
    'from paint to program, median, ms': percentile(delays, 0.5),
    'from paint to program, 95th percentile, ms': percentile(delays, 0.95),
    'processor time on air with a camera, cores': rounded(alone),
    'with two pages that stand still': rounded(withStills),
    'and with one that moves': rounded(withMoving),
    'load of the computer before': load,
  });
});
