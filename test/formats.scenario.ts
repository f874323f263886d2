/*
 * Builds one upright scene with a camera, a bar and two texts, copies it until there are ten, and
 * switches the format there and back. The positions of the layers are read from the store scene by
 * scene and compared as text, so the way back must restore the first layout to the pixel. In
 * between, the format buttons are tried with the keyboard.
 */
import { expect } from 'vitest';
import { fakeCameras } from './harness/cameras';
import { test } from './harness/enter';
import { runtimeOf } from './harness/program';
import { eventually } from './harness/studio';

test('ten scenes move from 9:16 to 16:9 and back', async ({ enter }) => {
  const { page } = await enter(fakeCameras());
  const runtime = await runtimeOf(page);
  const format = (name: string) => page.getByRole('radio', { name, exact: true });
  await format('9:16').click();
  await runtime.evaluate(async ({ actions, store }) => {
    await actions.addCamera('');
    const bar =
      'data:image/svg+xml,' +
      encodeURIComponent(
        '<svg xmlns="http://www.w3.org/2000/svg" width="480" height="80"><rect width="480" height="80" fill="purple"/></svg>',
      );
    actions.addImageLayer(bar, 'Bar', { x: 30, y: 800, w: 480, h: 80 });
    const title = actions.addTextSource({ content: 'Ana Silva', style: { fontSize: 40 } });
    actions.updateTextSourceBox(title, { x: 50, y: 815, w: 400, h: 48 });
    const caption = actions.addTextSource({ content: 'Tonight at eight', style: { fontSize: 28 } });
    actions.updateTextSourceBox(caption, { x: 50, y: 100, w: 400, h: 34 });
    // Counting from 1 to 9 adds nine copies to the scene that is already there, which makes ten.
    for (let count = 1; count < 10; count += 1) actions.duplicateScene(store.getState().activeScene);
  });
  await page.getByRole('switch', { name: 'Show in the picture' }).click();
  const scenes = () =>
    runtime.evaluate(async ({ store, actions }) => {
      const seen = [];
      for (const { id } of store.getState().scenes) {
        actions.setActiveScene(id);
        // The store is read a moment after the switch, so that changes which follow the activation
        // are included.
        await new Promise((next) => setTimeout(next, 100));
        const { cameraSources, textSources, imageLayers } = store.getState();
        const place = ({ x, y, w, h }: { x: number; y: number; w: number; h: number }) =>
          [x, y, w, h].map(Math.round).join();
        // Cameras come first, so each line begins with the camera's box. Rounding hides tiny
        // fractions left over from scaling.
        seen.push([...cameraSources, ...textSources, ...imageLayers].map(place).join(' '));
      }
      return seen;
    });
  const upright = await scenes();
  expect(upright).toHaveLength(10);
  await format('16:9').click();
  const wide = await scenes();
  // The trailing space marks the end of the camera's box, so a height of 5400 would not pass for
  // 540.
  expect(wide.every((places) => places.startsWith('0,0,960,540 '))).toBe(true);
  // An arrow only moves the focus.
  await format('16:9').focus();
  await page.keyboard.press('ArrowRight');
  // The focus is now on another button, but the format must stay landscape until Enter confirms
  // it.
  expect(await runtime.evaluate(({ store }) => store.getState().orientation)).toBe('landscape');
  await page.keyboard.press('Enter');
  await eventually(() => runtime.evaluate(({ store }) => store.getState().orientation === 'portrait'));
  expect(await scenes()).toEqual(upright);
});
