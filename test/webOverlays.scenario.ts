import { setTimeout as sleep } from 'node:timers/promises';
import { runtimeOf, take, watchProgram } from './harness/program';
import { startSignedIn } from './harness/signedIn';
import { test } from './harness/studio';
import { serveWebPages } from './harness/webPages';

const LOWER_THIRD = `<div style="position:absolute;left:200px;top:800px;width:800px;height:200px;background:rgba(255,0,0,.5)"></div>`;

test('try', async ({ computer }) => {
  const web = await serveWebPages({ '/third': LOWER_THIRD });
  const { page, studio } = await startSignedIn(computer, { browserSwitches: web.browserSwitches });
  const runtime = await runtimeOf(page);
  console.log(
    await runtime.evaluate(({ actions }, url) => actions.addWebOverlaySource({ url }), web.address('/third')),
  );
  await sleep(6000);
  console.log(
    await runtime.evaluate(({ store, feeds }) =>
      JSON.stringify([
        store.getState().webSources,
        Object.entries(feeds.sources.getState()).map(([id, f]) => [id, f.size, f.hasAlpha]),
      ]),
    ),
  );
  await take(page);
  const program = await watchProgram(page, { third: [200, 450], beside: [600, 450] });
  const frames = await program.until(({ third }) => third[0] > 50);
  console.log(frames.length, frames.at(-1));
  computer.display.screenshot('/tmp/ovprobe/shot-studio.png');
  console.log(studio.output().slice(-500), computer.log().slice(-900));
});
