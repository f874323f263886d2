/*
 * Works through the sources of a scene as an operator does: texts are written and styled, layers
 * arranged, pictures imported and replaced, and a film laid over a photo. Every test enters a
 * Studio of its own and shares no state with the others. Results are read at several ends, namely
 * the list of sources, the layers on the canvas, the state on air and the frames of the program,
 * because a change can reach one of them and not another. Most checks poll, as the page follows an
 * action with a delay.
 */
import { execFileSync } from 'node:child_process';
import { readdirSync, rmSync, statSync, truncateSync } from 'node:fs';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { expect } from 'vitest';
import { placeOf, pull } from './harness/canvas';
import { test } from './harness/enter';
import { runtimeOf, type SeenFrame, take, watchProgram } from './harness/program';
import { colorOf } from './harness/screens';
import {
  addPicture,
  addText,
  chooseForSource,
  chooseSourceKind,
  paintPicture,
  sourceNames,
  sourceRow,
} from './harness/sources';
import { eventually } from './harness/studio';

/**
 * The exact name matters where one name contains another: "Delete" would otherwise also match
 * "Delete logo.png".
 */
const press = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).click();

test('a title is typed and styled, and discarded changes leave no trace', async ({ enter }) => {
  const { page } = await enter();
  await press(page, 'Add a source');
  // The second press of a double-click lands beside the dialog that the first one opens.
  await page.getByRole('button', { name: 'Text', exact: true }).dblclick();
  const dialog = page.getByRole('dialog', { name: /^Edit / });
  const words = dialog.getByRole('textbox', { name: 'Text', exact: true });
  // The new text field must have the focus by itself, because the next line types on the keyboard
  // without clicking anywhere.
  await words.and(page.locator(':focus')).waitFor();
  await page.keyboard.type('Tomas Reyne');
  await dialog.getByLabel('Name').clear();
  await dialog.getByLabel('Name').pressSequentially('Guest name');

  await dialog.getByRole('button', { name: 'Font Inter' }).click();
  await page.getByPlaceholder(/^Search \d+ fonts$/).waitFor();
  // Escape may close the list of fonts only. If it closed the dialog too, the font button would
  // not be found on the next line.
  await page.keyboard.press('Escape');
  await dialog.getByRole('button', { name: 'Font Inter' }).click();
  // Three letters and Enter are enough to choose: "hee" narrows the list to Heebo, and the button
  // then carries that name, with its list closed.
  await page.keyboard.type('hee');
  await page.keyboard.press('Enter');
  await dialog.getByRole('button', { name: 'Font Heebo', expanded: false }).waitFor();
  await press(page, 'Done');
  await sourceRow(page, 'Guest name').getByText('Tomas Reyne').waitFor();

  await chooseForSource(page, 'Guest name', 'Edit');
  await words.fill('Somebody else');
  const title = page.locator('[data-layer^="text:"]');
  const place = await placeOf(title);
  // The slider is pulled but the mouse button stays down until `mouse.up` below, so the height is
  // measured during the drag. From 64px to 400px the text grows about six times, well above the
  // factor of 2 that is asked for.
  await pull(dialog.getByRole('slider', { name: 'Size' }), { x: 200, y: 0 });
  await expect.poll(async () => (await placeOf(title)).height).toBeGreaterThan(2 * place.height);
  await dialog.getByText('Size · 400px').waitFor();
  await page.mouse.up();
  await dialog.getByRole('button', { name: 'Done' }).waitFor();
  await page.keyboard.press('Escape');
  // The first question is answered with "Keep editing", and the second Escape must ask again. An
  // answer may not count for later attempts to close.
  await press(page, 'Keep editing');
  await page.keyboard.press('Escape');
  await page.getByRole('alertdialog', { name: 'Discard these changes?' }).waitFor();
  await press(page, 'Discard');
  // The larger text had moved up, to stay in the picture.
  await expect.poll(() => placeOf(title)).toEqual(place);
  // Opening the text again shows that the discarded size and words are gone from the stored source
  // too, and not only from the canvas.
  await title.dblclick();
  await dialog.getByText('Size · 64px').waitFor();
  expect(await words.inputValue()).toBe('Tomas Reyne');
});

test('a text goes on air with TAKE while its dialog stays open, and is not lost with it', async ({ enter }) => {
  const { page } = await enter();
  await addText(page, 'Amazing grace', 'Song');
  await chooseForSource(page, 'Song', 'Edit');
  const words = page.getByRole('dialog', { name: 'Edit Song' }).getByRole('textbox', { name: 'Text', exact: true });
  const runtime = await runtimeOf(page);
  // Reads the composition that is on air, not the one being edited, so a text that has only
  // reached the preview does not satisfy the polls.
  const read = () => runtime.evaluate(({ program }) => program.onAir.getState().composition.textSources[0]?.content);
  await words.fill('How sweet the sound');
  // The new words have not been confirmed with "Done" at this point, yet the TAKE must carry them.
  await take(page, 'Cut');
  await expect.poll(read).toBe('How sweet the sound');
  await words.fill('That saved');
  await page.keyboard.press('Control+Alt+p');
  await expect.poll(read).toBe('That saved');
  // This time Escape closes the dialog without a question, and the words stay in the source
  // although "Done" was never pressed.
  await page.keyboard.press('Escape');
  await words.waitFor({ state: 'detached' });
  await sourceRow(page, 'Song').getByText('That saved').waitFor();
});

test('layers are dragged into order, renamed, copied and deleted together', async ({ enter }) => {
  const { page } = await enter();
  for (const name of ['One', 'Two', 'Three']) await addText(page, 'Words', name);
  const names = () => expect.poll(() => sourceNames(page));
  // The list runs from front to back and each new source goes in front, so the one added last
  // stands first.
  await names().toEqual(['Three', 'Two', 'One']);

  // The dragged row takes the place of the row it is dropped on, and the others move down: Three,
  // Two, One becomes One, Three, Two.
  await sourceRow(page, 'One').dragTo(sourceRow(page, 'Three'));
  await names().toEqual(['One', 'Three', 'Two']);
  await chooseForSource(page, 'Three', 'Send to back');
  await names().toEqual(['One', 'Two', 'Three']);

  await chooseForSource(page, 'Two', 'Rename');
  // A name abandoned with Escape must not stick. The row is still found as "Two" right after it.
  await page.keyboard.type('Never');
  await page.keyboard.press('Escape');
  await chooseForSource(page, 'Two', 'Rename');
  // The spaces around the typed name are dropped, since the next step finds the source as "Lower
  // third".
  await page.keyboard.type(' Lower third ');
  await page.keyboard.press('Enter');
  await chooseForSource(page, 'Lower third', 'Duplicate');
  // The copy goes to the very front, not beside its original, which stays between One and Three.
  await names().toEqual(['Lower third copy', 'One', 'Lower third', 'Three']);

  await sourceRow(page, 'One').getByText('One').click();
  await sourceRow(page, 'Three')
    .getByText('Three')
    .click({ modifiers: ['Control'] });
  // A right click on a row that is already selected keeps the whole selection, which is why the
  // menu offers to delete 2 sources and not one.
  await sourceRow(page, 'Three').click({ button: 'right' });
  await page.getByRole('menuitem', { name: 'Delete 2 sources' }).click();
  await press(page, 'Delete');
  await names().toEqual(['Lower third copy', 'Lower third']);
});

test('an imported picture is used again from the library, and deleted from it', async ({ enter }) => {
  const { page, dialogs, computer } = await enter();
  // Counts the stored copies of the picture anywhere below the home directory. The pattern wants a
  // digit and a hyphen before the name, so the original `logo.png` is not counted.
  const copies = () =>
    readdirSync(computer.home, { recursive: true }).filter((path) => /\d-logo\.png$/.test(`${path}`));
  const library = page.getByRole('dialog', { name: 'Image library' });
  await chooseSourceKind(page, 'Image');
  // The file dialog is closed without a choice.
  await library.getByRole('button', { name: 'Import image' }).click();
  await eventually(dialogs.shown);
  // The button has to become usable again after the file dialog was closed without a choice, or no
  // further import would be possible.
  await library.getByRole('button', { name: 'Import image' }).and(page.locator(':enabled')).waitFor();
  await page.keyboard.press('Escape');
  expect(await sourceNames(page)).toEqual([]);

  const original = paintPicture(computer, 'logo.png');
  await addPicture(page, dialogs, original);
  // With the original gone, whatever shows the picture from here on must read the stored copy.
  rmSync(original);
  await addText(page, 'Words');
  await press(page, 'Hide logo.png');

  await chooseSourceKind(page, 'Image');
  // An entry that is hidden on stage brings back the source that exists. The list therefore still
  // has two names afterwards, and no second logo.png.
  await library.getByRole('button', { name: 'logo.png Hidden on stage' }).click();
  await page.getByRole('button', { name: 'Hide logo.png' }).waitFor();
  expect(await sourceNames(page)).toEqual(['Text 1', 'logo.png']);

  await chooseSourceKind(page, 'Image');
  // The entry named with its size in KB adds a new source instead, so the picture is now in the
  // scene twice.
  await library.getByRole('button', { name: /^logo\.png \d+ KB$/ }).click();
  await expect.poll(() => sourceNames(page)).toEqual(['logo.png', 'Text 1', 'logo.png']);
  const widths = () =>
    page
      .locator('[data-layer^="image:"] img')
      .evaluateAll((all) => all.map((each) => (each as HTMLImageElement).naturalWidth));
  // An image that failed to load has a natural width of 0, so 640 twice proves that both layers
  // really show the picture. Both share the one stored file counted on the next line.
  await expect.poll(widths).toEqual([640, 640]);
  expect(copies()).toHaveLength(1);

  await chooseSourceKind(page, 'Image');
  await library.getByRole('tab', { name: 'Saved images' }).click();
  await press(page, 'Delete logo.png');
  // The first press chooses the picture and this one confirms the deletion. It leaves the library,
  // but the file must outlive it for as long as a scene uses it.
  await press(page, 'Delete');
  await library.getByText('No images yet').waitFor();
  // The scene still shows it.
  expect(copies()).toHaveLength(1);
});

test('viewers see a photo without its last bytes, and the operator sees it through a film, as they do', async ({
  enter,
}) => {
  const { page, dialogs, computer } = await enter();
  // A notice would be in the way of the next picture.
  await addPicture(page, dialogs, paintPicture(computer, 'still.gif', 'color=red:s=400x225'));
  const photo = paintPicture(computer, 'photo.jpg', 'color=blue:s=1600x900');
  // A JPEG ends with a marker of two bytes, so this photo breaks off right before it, with its
  // picture data whole.
  truncateSync(photo, statSync(photo).size - 2);
  await addPicture(page, dialogs, photo);

  const film = join(computer.home, 'title.webm');
  const isRed = "lum='lum(X,Y)':cb='cb(X,Y)':cr='cr(X,Y)'";
  // The film is red throughout, but its alpha depends on the column: the left 320 of 640 columns
  // are fully transparent, the others opaque. The photo can only be seen through the left half.
  const picture = `color=red:s=640x360:r=30,format=yuva420p,geq=${isRed}:a='if(lt(X,320),0,255)'`;
  const given = ['-v', 'error', '-f', 'lavfi', '-i', picture, '-t', '1', '-c:v', 'libvpx-vp9', '-auto-alt-ref', '0'];
  execFileSync('ffmpeg', [...given, film]);
  dialogs.choose(film);
  await chooseSourceKind(page, 'Video');
  await press(page, 'Import video');
  await press(page, 'Add video');

  await take(page);
  // One point lies where the film is transparent and one where it is opaque. Blue at the first and
  // red at the second, in the same frame, show that the photo and the alpha of the film both
  // reached the viewers.
  const program = await watchProgram(page, { photo: [280, 180], title: [720, 270] });
  const isSeen = ({ photo: [, , blue], title: [red] }: SeenFrame<'photo' | 'title'>) => blue > 240 && red > 240;
  await program.until(isSeen);
  // The canvas of the operator is checked apart from the program, because the two pictures are
  // drawn in different places.
  await expect.poll(() => colorOf(page.locator('[data-layer^="image:"]').first())).toBe('blue');
});

test('the next square picture is as large as the last one, also if a wide one has had its place', async ({ enter }) => {
  const { page, dialogs, computer } = await enter();
  const square = paintPicture(computer, 'square.png', 'color=red:s=400x400');
  const wide = paintPicture(computer, 'wide.png', 'color=blue:s=400x200');
  // The source takes the name of its new file, so the caller has to pass the present name: after
  // the first replacement it is "wide.png".
  const replace = async (name: string, file: string) => {
    dialogs.choose(file);
    await chooseForSource(page, name, 'Replace picture');
    await press(page, 'Import image');
  };
  await addPicture(page, dialogs, square);
  const picture = page.locator('[data-layer^="image:"] img');
  const height = async () => Math.round((await placeOf(picture)).height);
  // Waits for the picture to be laid out before its height is kept for comparison. A height read
  // too early would make the last check meaningless.
  await expect.poll(height).toBeGreaterThan(50);
  const before = await height();

  // The wide picture is lower than the square one. If its smaller height became the measure for
  // the next picture, the square would come back smaller than `before`.
  await replace('square.png', wide);
  await expect.poll(height).toBeLessThan(before);
  await replace('wide.png', square);
  await expect.poll(height).toBe(before);
});
