/*
 * Checks the Studio's components in a real browser, on the screens of the gallery. One server, one
 * browser and one page serve the whole run. Each test calls `open` first, which loads a fresh
 * document at a fixed window size, so changes that a test makes to the page do not reach the next
 * one. The tests then act with real keys and mouse moves and read back focus, boxes, colours or
 * text. Reads such as `focused` and `dialogs` do not wait, so they are wrapped in `expect.poll`
 * where the page needs time.
 */
import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Browser, Locator, Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { serveGallery } from '../scripts/gallery.mjs';
import type { StudioState } from '../src/studio/runtime';
import { runtimeOf } from './harness/program';
import { launchBrowser } from './harness/sourceServer';

let gallery: Awaited<ReturnType<typeof serveGallery>>;
let browser: Browser;
let page: Page;

beforeAll(async () => {
  gallery = await serveGallery();
  // Clips are mixed in shared memory.
  browser = await launchBrowser(['--enable-features=SharedArrayBuffer']);
  // Asks the pages for reduced motion, so that fewer animations run while positions and colours
  // are measured.
  page = await browser.newPage({ reducedMotion: 'reduce' });
});
// If `beforeAll` failed halfway, `browser` or `gallery` is still undefined here.
afterAll(async () => {
  await browser?.close();
  await gallery?.close();
});

/**
 * The detour over `about:blank` forces a real load. Going straight from one `#screen` to another
 * would only change the fragment and keep the old document, with all that a test had added to it.
 */
const open = async (screen = '') => {
  // The same page, because a new one would compile the whole Studio again.
  await page.goto('about:blank');
  // Some tests calculate with this width, for example 1672 - 64 for a dragged dialog.
  await page.setViewportSize({ width: 1672, height: 941 });
  await page.goto(`${gallery.address}#${screen}`);
};

const press = async (...keys: string[]) => {
  for (const key of keys) await page.keyboard.press(key);
};
/**
 * `||` lets an empty label fall through to the text. A field with neither gives an empty string,
 * and with nothing focused the result is the text of the whole body.
 */
const focused = () =>
  page.evaluate(() => document.activeElement?.getAttribute('aria-label') || document.activeElement?.textContent);
const button = (name: string | RegExp) => page.getByRole('button', { name });
const dialogs = () => page.locator('.dialog').count();

test('Escape closes one dialog at a time, and the focus returns to the control that opened it', async () => {
  await open('live-layers');
  await button('Edit scene').click();
  // The focus enters the text field a moment after the dialog opens, so the next step waits for
  // it.
  await expect.poll(() => page.evaluate(() => document.activeElement?.tagName)).toBe('INPUT');
  await button('Delete…').click();
  await expect.poll(focused).toBe('Keep scene');

  // The key is held down, so the press that follows arrives as a repeat of the same key. Two
  // dialogs are open, and a held Escape may close just the upper one. The press also releases the
  // key, which makes the next Escape a new one.
  await page.keyboard.down('Escape');
  await press('Escape');
  expect(await dialogs()).toBe(1);
  expect(await focused()).toBe('Delete…');
  await press('Escape');
  expect(await dialogs()).toBe(0);
  expect(await focused()).toBe('Edit scene');
});

test('after a dialog that a menu opened, the focus returns to the button of the menu', async () => {
  await open('live-layers');
  await button(/More actions/).focus();
  await press('Enter');
  expect(await focused()).toBe('Edit scene');
  // Arrows skip the disabled entry, and a letter jumps to the entry that begins with it.
  await press('ArrowDown');
  expect(await focused()).toBe('Move up');
  await press('d', 'Enter');
  await expect.poll(focused).toBe('Keep scene');
  expect(await page.locator('.menu').count()).toBe(0);
  // Enter gives the focused answer, "Keep scene". The menu entry that opened the dialog is gone
  // with its menu, so the focus has to go to the button that opened the menu.
  await press('Enter');
  expect(await focused()).toBe('More actions for the scene');
});

test('the keyboard goes on where it was after an answer to a notice, and after a button that is busy for a moment', async () => {
  await open('live-layers');
  await page.evaluate(() => {
    const notice = '<div class="notice" role="dialog"><button>Approve</button></div>';
    document.body.insertAdjacentHTML('beforeend', `<section class="notices">${notice}</section>`);
    const find = (words: string) => [...document.querySelectorAll('button')].find((one) => one.textContent === words);
    const approve = find('Approve');
    // A button loses the use of the keyboard when it is disabled. Here it is also removed with its
    // notice 200 ms later, so the focus cannot come back to it.
    approve?.addEventListener('click', () => {
      approve.disabled = true;
      setTimeout(() => approve.parentElement?.remove(), 200);
    });
    const edit = find('Edit scene');
    edit?.addEventListener('click', (event) => {
      // Keeps the click from listeners further up the tree, so that the button is busy for a
      // moment without the dialog opening.
      event.stopPropagation();
      edit.disabled = true;
      setTimeout(() => (edit.disabled = false), 200);
    });
  });
  await button('Edit scene').focus();
  await press('Enter');
  expect(await button('Edit scene').isDisabled()).toBe(true);
  await expect.poll(focused).toBe('Edit scene');

  // As with Shift+Tab from the first button of the page.
  await button('Edit scene').blur();
  await button('Approve').focus();
  await press('Enter');
  await button('Approve').waitFor({ state: 'detached' });
  await expect.poll(focused).toBe('Edit scene');

  // With the mouse, the next keys are meant for the canvas.
  await button('Edit scene').click();
  await expect.poll(() => button('Edit scene').isEnabled()).toBe(true);
  await press('ArrowRight');
  // A mutation observer in the page would run on this change. Even then the focus must stay on the
  // body, and not jump back to the button that was busy.
  await page.evaluate(() => document.body.append(document.createElement('i')));
  expect(await page.evaluate(() => document.activeElement === document.body)).toBe(true);
});

test('Tab stays inside the upper dialog, and the arrows move between its answers', async () => {
  await open('live-layers');
  await button('Edit scene').click();
  await page.getByRole('textbox').fill('Interview');
  const stops = [];
  // Four steps go once round the dialog. The last stop is the text field, which has neither label
  // nor text and so reads as an empty string.
  for (let step = 0; step < 4; step += 1) {
    await press('Tab');
    stops.push(await focused());
  }
  expect(stops).toEqual(['Delete…', 'Save', 'Close', '']);

  // In a text field, the arrows move the caret.
  await press('End', 'ArrowLeft', 'X');
  // End puts the caret behind "Interview", ArrowLeft moves it before the "w", and the X lands
  // there.
  expect(await page.getByRole('textbox').inputValue()).toBe('IntervieXw');
  // Tab leads to "Delete…" and the first ArrowRight to "Save". The second one changes nothing: the
  // arrows neither go round nor leave the answers for "Close".
  await press('Tab', 'ArrowRight', 'ArrowRight');
  expect(await focused()).toBe('Save');
  await press('ArrowLeft');
  expect(await focused()).toBe('Delete…');
});

test('a press beside a dialog closes it and reaches nothing below', async () => {
  await open('live-layers');
  await button('Edit scene').click();
  await page.mouse.click(100, 500);
  await expect.poll(dialogs).toBe(0);
  // The count is part of the button's label, so a label that still says 0 shows that the press was
  // not passed on.
  expect(await button('Pressed 0 times').count()).toBe(1);

  // Selecting text past the edge of the dialog does not close it.
  await button('Edit scene').click();
  // The press begins inside the dialog and ends outside. Browsers then send the click to a common
  // ancestor of both places, which must not be taken for a press beside the dialog.
  await page.getByRole('textbox').hover();
  await page.mouse.down();
  await page.mouse.move(100, 500);
  await page.mouse.up();
  expect(await dialogs()).toBe(1);
});

test('a dialog is dragged by its title and stays within reach', async () => {
  await open('live-layers');
  await button('Edit scene').click();
  const title = page.getByRole('heading', { name: 'Edit scene' });
  const dialog = page.locator('.dialog');
  // Takes hold 5 px inside the corner of the title and returns the box of the dialog, not of the
  // title. The title is measured anew for each drag, because the one before has moved it.
  const drag = async (x: number, y: number) => {
    const box = await title.boundingBox();
    if (!box) throw new Error('The title is not shown.');
    await page.mouse.move(box.x + 5, box.y + 5);
    await page.mouse.down();
    await page.mouse.move(box.x + 5 + x, box.y + 5 + y, { steps: 3 });
    await page.mouse.up();
    return await dialog.boundingBox();
  };
  const before = await dialog.boundingBox();
  expect(await drag(40, 30)).toMatchObject({ x: (before?.x ?? 0) + 40, y: (before?.y ?? 0) + 30 });
  // The way would lead off the page to the right and over the top. The dialog stops at x = 1608,
  // which leaves 64 px of it to take hold of, and at y = 0, where its title can still be reached.
  expect(await drag(1600, -2000)).toMatchObject({ x: 1672 - 64, y: 0 });
  expect(await dialogs()).toBe(1);
});

test('an icon button shows its present name in a tooltip, even over a dialog', async () => {
  await open('live-layers');
  await button('Edit scene').click();
  await button('Close').hover();
  await expect.poll(() => page.getByRole('tooltip').allInnerTexts()).toEqual(['Close']);
  // This button shows its name as text, so it needs no tooltip, and the one for "Close" must be
  // gone.
  await button('Save').hover();
  expect(await page.getByRole('tooltip').count()).toBe(0);
});

test('a screen reader reads what the tooltip of a focused button says beyond its name', async () => {
  await open('dialog-audio-library');
  const name = 'Remove Pier 9 theme.mp3 from the library';
  const description = 'Remove from this list. The file itself is not deleted.';
  await button(name).focus();
  // Leaving and coming back with Tab makes this a focus from the keyboard, not one set by a
  // script.
  await press('Shift+Tab', 'Tab');
  expect(await page.getByRole('button', { name, description, exact: true }).count()).toBe(1);
});

test('the second press of a double-click does not reach a control that the first one uncovered', async () => {
  await open('live-layers');
  // The handle refers to the living array in the page, so each `jsonValue` includes the presses
  // made since.
  const place = await page.evaluateHandle(() => {
    const pressed: string[] = [];
    // Both buttons have the same place, and "Fold" is added last, so it lies on top. Its first
    // press removes it and uncovers "GO VERO" under the pointer.
    for (const name of ['GO VERO', 'Fold']) {
      const button = Object.assign(document.createElement('button'), { textContent: name, className: 'btn' });
      button.style.cssText = 'position: fixed; top: 0; left: 0; width: 90px';
      button.onclick = () => {
        pressed.push(name);
        if (name === 'Fold') button.remove();
      };
      document.body.append(button);
    }
    return pressed;
  });
  await page.mouse.dblclick(20, 10);
  expect(await place.jsonValue()).toEqual(['Fold']);
  // Nothing is uncovered this time, so both presses count. An ordinary double-click must not lose
  // its second press.
  await page.mouse.dblclick(20, 10);
  expect(await place.jsonValue()).toEqual(['Fold', 'GO VERO', 'GO VERO']);
});

test('a button that is on still looks on under the pointer', async () => {
  await open('panel-mixer');
  const lit = page.locator('button:is([aria-pressed="true"], [data-lit])');
  const fill = (key: Locator) =>
    key.evaluate(async (element) => {
      // A colour read during a transition would be somewhere between the two states.
      await Promise.all(element.getAnimations().map(({ finished }) => finished));
      return getComputedStyle(element).backgroundColor;
    });
  const keys = await lit.all();
  // `all` does not wait, and a loop over an empty list would pass without checking anything.
  expect(keys.length).toBeGreaterThan(2);
  for (const key of keys) {
    // Takes the pointer off the previous key, so that the resting colour is not read while
    // hovering.
    await page.mouse.move(0, 0);
    const resting = await fill(key);
    await key.hover();
    expect(await fill(key), (await key.getAttribute('aria-label')) ?? '').toBe(resting);
  }
});

test('a notice says so if its button fails', async () => {
  await open('live-notice');
  await button('Show in folder').click();
  const next = page.getByRole('alertdialog', { name: 'Unable to open recording folder' });
  await next.waitFor();
  expect(await next.innerText()).toContain('The file was moved.');
  expect(await next.getByRole('button').allInnerTexts()).toEqual(['', 'Close']);
  await next.getByRole('button', { name: 'Close', exact: true }).click();
  await expect.poll(dialogs).toBe(0);
});

test.each([
  ['screen-studio', 'Chat message'],
  ['screen-studio', 'Show in the picture'],
  ['screen-webinar-chat', 'Message everyone in the room'],
  ['dialog-text', 'Done'],
])('two notices over %s leave "%s" free', async (screen, name) => {
  await open(screen);
  await page.setViewportSize({ width: 1920, height: 1080 });
  // The name belongs to a labelled field on some screens and to a button on others.
  const control = page.getByLabel(name).or(button(name)).first();
  await control.waitFor();
  await page.evaluate(() => {
    // As with several notices, which are higher than the panel.
    document.documentElement.style.setProperty('--notices', '400px');
    const notice = '<p class="notice">The<br>line<br>is<br>away.<br>Reconnecting</p>';
    document.body.insertAdjacentHTML('beforeend', `<div class="notices">${notice}${notice}</div>`);
    // As after a message that could not be sent.
    const problem = '<p class="field__error">The server did not answer in time.<br>Please try again.</p>';
    document.querySelector('.compose')?.insertAdjacentHTML('beforeend', problem);
  });
  // A trial runs the checks before a hover without moving there. One of them is that the control
  // itself would receive the pointer, so a notice lying over it makes this time out.
  await control.hover({ trial: true });
});

test('in the smallest window, the keys of a webinar lie beside each other', async () => {
  await open('screen-webinar');
  await page.setViewportSize({ width: 1024, height: 728 });
  const boxes = await page
    .getByRole('region', { name: 'Webinar controls' })
    .getByRole('button')
    .evaluateAll((keys) => keys.map((key) => key.getBoundingClientRect()).map(({ left, right }) => [left, right]));
  expect(boxes.length).toBeGreaterThan(9);
  // Each key must begin where the one before ends, or further right. A key that wrapped to a
  // second row would begin further left and fail. The first key is compared with 0.
  for (const [index, [left = 0]] of boxes.entries()) expect(left).toBeGreaterThanOrEqual(boxes[index - 1]?.[1] ?? 0);
});

test('levels disappear while they cannot be drawn beside their channels', async () => {
  await open('panel-mixer');
  const mixer = page.locator('.mixer');
  const opacity = () => mixer.locator('> .meter-sheet').evaluate((canvas) => getComputedStyle(canvas).opacity);
  await expect.poll(opacity).toBe('1');
  const painter = page.workers().find((worker) => worker.url().includes('meterWorker'));
  // The timer lets `evaluate` return at once. The worker is then stuck in the loop for 3 seconds
  // and cannot draw the levels for the new width.
  await painter?.evaluate('setTimeout(() => { for (const end = Date.now() + 3000; Date.now() < end; ); }) && 0');
  await mixer.evaluate((element) => {
    element.style.width = '300px';
  });
  await expect.poll(opacity, { interval: 50 }).toBe('0');
  // Once the loop has ended, the worker catches up and the levels may be seen again.
  await expect.poll(opacity).toBe('1');
});

test('the browser accepts every rule of the style sheets', async () => {
  await open();
  const folder = join(import.meta.dirname, '..', 'src');
  const files = readdirSync(folder, { recursive: true, encoding: 'utf8' }).filter((file) => file.endsWith('.css'));
  expect(files.length).toBeGreaterThan(0);
  for (const file of files) {
    const [written, accepted] = await page.evaluate(
      (text) => {
        const sheet = new CSSStyleSheet();
        sheet.replaceSync(text);
        const count = (rules: CSSRuleList): number =>
          [...rules].reduce((sum, rule) => sum + 1 + ('cssRules' in rule ? count(rule.cssRules as CSSRuleList) : 0), 0);
        // Comments are removed first, because a brace in them would count as a rule.
        return [text.replace(/\/\*.*?\*\//gs, '').split('{').length - 1, count(sheet.cssRules)];
      },
      readFileSync(join(folder, file), 'utf8'),
    );
    expect(accepted, file).toBe(written);
  }
});

test('good news never hides trouble', async () => {
  await open('screen-studio');
  await page.evaluate(() => {
    // One alert comes first and six ordinary notices follow, together too high for the page. The
    // alert must still lie wholly within the visible stack.
    const tallies = ['alert', ...Array(6).fill('')];
    const notices = tallies.map((tally) => `<p class="notice" data-tally="${tally}">One<br>two<br>three<br>four</p>`);
    const list = `<section class="notices"><div class="notices__list">${notices.join('')}</div></section>`;
    document.body.insertAdjacentHTML('beforeend', list);
  });
  // `last` picks the notices added here, at the end of the body, if the screen already shows some
  // of its own.
  const trouble = page.locator('.notice[data-tally="alert"]').last();
  const place = await trouble.boundingBox();
  const stack = await page.locator('.notices').last().boundingBox();
  if (!place || !stack) throw new Error('There are no notices.');
  expect(place.y).toBeGreaterThanOrEqual(stack.y);
  expect(place.y + place.height).toBeLessThanOrEqual(stack.y + stack.height);
});

test('a panel that failed can be loaded again, and the panels beside it keep working', async () => {
  await open('panels-wrong');
  expect(await button('Hide Stage').count()).toBe(1);
  await button('Retry').click();
  await page.getByText('No messages yet').waitFor();
  expect(await button('Retry').count()).toBe(0);
});

test('the arrow keys lead from mute to mute, and stay on a fader', async () => {
  await open('panel-mixer');
  // The pattern fits "Mute" and "Unmute", since some channels may be muted already.
  const mutes = await page
    .locator('.strip')
    .getByRole('button', { name: /^(Unm|M)ute / })
    .all();
  const names = await Promise.all(mutes.map((mute) => mute.getAttribute('aria-label')));
  expect(names.length).toBeGreaterThan(2);
  await mutes[0]?.focus();
  await press('ArrowRight', 'ArrowRight');
  expect(await focused()).toBe(names[2]);
  await press('ArrowLeft');
  expect(await focused()).toBe(names[1]);
  const fader = page.getByRole('slider').first();
  await fader.focus();
  await press('ArrowLeft');
  expect(await fader.evaluate((element) => element === document.activeElement)).toBe(true);
});

test('a fader is moved by pointer, keys and numbers, without rendering on the way', async () => {
  await open('live-mixer');
  const fader = page.getByRole('slider', { name: 'Channel 1 gain' });
  const gain = page.locator('.strip__gain').first();
  // The page counts its renders in an attribute of the root element. If that were missing, the
  // result would be NaN, and the comparison with one render more would fail.
  const renders = () => page.evaluate(() => Number(document.documentElement.dataset.renders));
  const box = await fader.boundingBox();
  if (!box) throw new Error('The fader is not shown.');
  const drawn = await renders();

  await page.mouse.move(box.x + box.width / 2, box.y + box.height / 4);
  await page.mouse.down();
  // The gain follows the pointer while the count of renders stands still. Letting go then costs
  // exactly one render.
  await page.mouse.move(box.x + box.width / 2, box.y + box.height * 0.8, { steps: 20 });
  expect(await gain.innerText()).toMatch(/^-2\d/);
  expect(await renders()).toBe(drawn);
  await page.mouse.up();
  expect(await renders()).toBe(drawn + 1);

  await press('-', '1', '2', 'Enter');
  expect(await gain.innerText()).toBe('-12.0 dB');
  // Leaving the fader with Tab accepts the typed number just as Enter does. Shift+Tab brings the
  // focus back for the keys that follow.
  await press('-', '7', 'Tab', 'Shift+Tab');
  expect(await gain.innerText()).toBe('-7.0 dB');
  // Persian and Arabic digits.
  for (const key of ['-', '۱', '٤', 'Enter']) await fader.dispatchEvent('keydown', { key });
  // The two digits are a Persian 1 and an Arabic 4.
  expect(await gain.innerText()).toBe('-14.0 dB');
  await press('End');
  expect(await gain.innerText()).toBe('10.0 dB');
  await fader.dblclick();
  expect(await gain.innerText()).toBe('0.0 dB');
});

test('the window of the panels folds, keeps its place, and stays inside a smaller page', async () => {
  await open('dialog-workspace');
  const manager = page.getByRole('dialog', { name: 'Layout and panels' });
  // Zeros stand for a window that is not shown, so a poll can go on comparing until it appears.
  const box = async () => (await manager.boundingBox()) ?? { x: 0, y: 0, width: 0, height: 0 };
  const title = manager.getByRole('heading', { name: 'Layout & panels' });
  const initial = await box();
  await title.hover();
  await page.mouse.down();
  await page.mouse.move(1600, 300, { steps: 5 });
  await page.mouse.up();
  const moved = await box();
  // The drag aims past the edge, and the window stops 8 px before it. The same margin holds in the
  // smaller page below: 1100 - 8 = 1092.
  expect(moved.x).toBe(1672 - moved.width - 8);

  await button('Close layout and panels').click();
  await button('Account menu').click();
  await page.getByRole('menuitem', { name: 'Layout & panels' }).click();
  await expect.poll(box).toEqual(moved);
  await button('Minimize layout and panels').click();
  expect((await box()).height).toBeLessThan(100);
  await page.setViewportSize({ width: 1100, height: 728 });
  await expect.poll(async () => (await box()).x + (await box()).width).toBe(1100 - 8);
  await page.setViewportSize({ width: 1672, height: 941 });
  await title.dblclick();
  await button('Expand layout and panels').click();
  // The double-click on the title and the expanding together must restore both the first place and
  // the first size.
  expect(await box()).toEqual(initial);
});

test('the levels of 20 channels and 500 log lines a second leave the page thread free', async () => {
  await open('live-mixer');
  const devtools = await page.context().newCDPSession(page);
  // Processor time, because other programs run on this computer too.
  await devtools.send('Performance.enable', { timeDomain: 'threadTicks' });
  // Seconds of work since the page began, so a share needs the difference of two readings. Without
  // the metric the result is NaN, which fails the comparison at the end.
  const busySeconds = async () => {
    const { metrics } = await devtools.send('Performance.getMetrics');
    return metrics.find(({ name }) => name === 'TaskDuration')?.value ?? Number.NaN;
  };
  await page.waitForTimeout(500);
  expect(await page.getByRole('meter').count()).toBe(20);
  // Two pictures taken 200 ms apart must differ. A page whose levels stood still would pass the
  // measurement without proving anything.
  const lit = await page.locator('.mixer').screenshot();
  await page.waitForTimeout(200);
  expect((await page.locator('.mixer').screenshot()).equals(lit)).toBe(false);
  const before = await busySeconds();
  await page.waitForTimeout(2000);
  // Divided by the 2 seconds waited: 0.12 s of work would be a share of 0.06, below the limit of
  // 0.1.
  const share = ((await busySeconds()) - before) / 2;
  console.log(`The page thread was busy for ${(share * 100).toFixed(1)} % of the time.`);
  expect(share).toBeLessThan(0.1);
});

/**
 * Each pattern is tested against the rule's id and the first 160 characters of the element's HTML.
 * An attribute further back cannot be matched.
 */
const MEANT = [
  // This attribute highlights a selected row. The button in the row gives screen readers the same state.
  /^aria-allowed-attr: <li [^>]*class="row/,
  // These two show a value, as a select does. Screen readers read it as their description.
  /^label-content-name-mismatch: .*aria-label="(Select production scene|Account menu)"/,
  // So is the subject of a ticket.
  /^label-content-name-mismatch: .*aria-label="Ticket VN-/,
  // A face shows initials, and screen readers read the whole name.
  /^label-content-name-mismatch: <button [^>]*class="guest-group__member"/,
  // On the screen, their place shows what these words belong to.
  /^label-content-name-mismatch: .*aria-label="((Open|Close) the teleprompter|(Start|Pause) scrolling)"/,
];

test('every screen has names for assistive technology and enough contrast', async () => {
  await open();
  const screens = await page.locator('a[href^="#"]').allInnerTexts();
  expect(screens).toContain('components');
  const findings: string[] = [];
  // Added once for all screens. The loop changes just the fragment of the address, which keeps the
  // document and the script in it.
  await page.addScriptTag({ path: join(import.meta.dirname, '../node_modules/axe-core/axe.min.js') });
  for (const screen of screens) {
    await page.evaluate((name) => location.assign(`#${encodeURIComponent(name)}`), screen);
    // Without this wait, the check could run on the screen before.
    await page.locator(`[data-screen="${screen}"]`).waitFor({ state: 'attached' });
    const violations = await page.evaluate(async () => {
      const axe = (window as unknown as { axe: typeof import('axe-core') }).axe;
      const standard = ['wcag2a', 'wcag2aa', 'wcag21a', 'wcag21aa', 'wcag22aa'];
      const result = await axe.run(document, { runOnly: { type: 'tag', values: standard } });
      return result.violations.flatMap(({ id, nodes }) => nodes.map(({ html }) => `${id}: ${html.slice(0, 160)}`));
    });
    // The screen's name is put in front after this filter, because the patterns are anchored to
    // the start of the rule's id.
    const found = violations.filter((violation) => !MEANT.some((meant) => meant.test(violation)));
    findings.push(...found.map((violation) => `${screen}: ${violation}`));
  }
  expect(findings).toEqual([]);
});

test('a menu that fits neither above nor below its button leaves the button free', async () => {
  await open('live-layers');
  const dots = button(/More actions/);
  const { y = 0 } = (await dots.boundingBox()) ?? {};
  // Leaves 60 px from the top of the button to the lower edge of the window.
  await page.setViewportSize({ width: 1024, height: Math.round(y + 60) });
  await dots.click();
  await page.locator('.menu').waitFor();
  // If an entry were under the pointer, the second press would choose it.
  await dots.click({ timeout: 2000 });
  await page.locator('.menu').waitFor({ state: 'detached' });
});

/** Runs in the page: every control of the top bar with its place, and any problem with it. */
const readTopBar = () => {
  // Playwright sends this function to the page as text, so it can use nothing else from this
  // module.
  const controls = document.querySelectorAll<HTMLElement>('.bar :is(button, input, .wordmark)');
  return [...controls].flatMap((control) => {
    const { left, right, top, width, height } = control.getBoundingClientRect();
    if (width === 0) return [];
    // Looks at two points, 2 px inside the left and right edges at half height. Finding a part of
    // the control or an element around it is fine. Anything else lies over it, and a point outside
    // the window finds nothing and counts as covered.
    const isCovered = [left + 2, right - 2].some((x) => {
      const seen = document.elementFromPoint(x, top + height / 2);
      return !seen || !(control.contains(seen) || seen.contains(control));
    });
    // A button is also cut if its content is wider than its box. One pixel is allowed for
    // rounding.
    const isCut = left < 0 || right > innerWidth || (control.localName === 'button' && control.scrollWidth > width + 1);
    const name = control.getAttribute('aria-label') ?? control.className;
    return [{ name, place: `${Math.round(left)} + ${Math.round(width)}`, isCovered, isCut }];
  });
};

test('at every width each control of the top bar can be pressed, and does not move when the show begins', async () => {
  await open('screen-studio');
  const runtime = await runtimeOf(page);
  // Merges the given fields into the state and leaves the others as they are. The fields travel to
  // the page, so they must be plain data.
  const change = (fields: Partial<StudioState>) =>
    runtime.evaluate(({ store }, given) => store.update((state) => ({ ...state, ...given })), fields);
  await page.evaluate(() => {
    // The functions are made in the page, because they cannot be passed into it as arguments.
    const members = (...names: string[]) => Object.fromEntries(names.map((name) => [name, () => {}]));
    const production = members('resolveInvite', 'joinContribution', 'heartbeatContribution', 'disconnectContribution');
    const recording = members('start', 'append', 'stop');
    Object.assign(window, { varnelo: { runtime: { kind: 'desktop' }, production, recording } });
  });
  const film = {
    id: 'film',
    name: 'Harbour film',
    kind: 'video',
    visible: true,
    settings: {},
    x: 0,
    y: 0,
    w: 960,
    h: 540,
  };
  // The buttons check the host's capabilities when they are drawn again.
  await change({ isVero: true, recordingStartedAt: 1 });
  await page.getByRole('button', { name: 'Join production' }).waitFor();
  await change({ recordingStartedAt: null });

  for (const mediaSources of [[], [film]] as unknown as StudioState['mediaSources'][])
    for (const width of [1024, 1280, 1366, 1440, 1600, 1920, 2560]) {
      await page.setViewportSize({ width, height: 800 });
      await change({ mediaSources, isVero: false });
      await page.getByText('READY').waitFor();
      const before = await page.evaluate(readTopBar);
      await change({ isVero: true });
      await page.getByRole('timer', { name: 'Vero duration' }).waitFor();
      const onAir = await page.evaluate(readTopBar);
      const where = `${width} px, ${mediaSources.length} clips`;
      // Compares names, rounded places and problems in order, so a control that appears, goes away
      // or moves when the show begins is noticed.
      expect(onAir, where).toEqual(before);
      expect(
        onAir.filter(({ isCovered, isCut }) => isCovered || isCut),
        where,
      ).toEqual([]);
      // Guards against a selector that no longer finds the controls, with which the comparisons
      // above would pass on empty lists.
      expect(onAir.length).toBeGreaterThan(12);
    }
});
