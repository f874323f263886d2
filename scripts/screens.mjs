/**
 * `npm run screens`: a picture of every screen, panel and dialog with sample data, in both sizes of the window,
 * in `test-results/screens/`. Names after `--` choose some of them.
 */

import { mkdirSync } from 'node:fs';
import { findChromium } from '../shell/chromium/findChromium.mjs';
import { needPackages, needPrograms } from './environment.mjs';

const SIZES = [
  { width: 1672, height: 941 },
  { width: 1024, height: 728 },
];
const folder = 'test-results/screens';

needPrograms({ chromium: 'chromium' });
needPackages();
const { chromium } = await import('playwright-core');
const { serveGallery } = await import('./gallery.mjs');
const gallery = await serveGallery();
const browser = await chromium.launch({ executablePath: findChromium(), args: ['--no-sandbox'] });
mkdirSync(folder, { recursive: true });

/** @type {string[]} */
const failures = [];
const chosen = process.argv.slice(2);

for (const size of SIZES) {
  const page = await browser.newPage({ viewport: size, reducedMotion: 'reduce' });
  await page.goto(gallery.address);
  const names = await page.locator('a[href^="#"]').allInnerTexts();
  const unknown = chosen.filter((name) => !names.includes(name));
  if (unknown.length > 0) failures.push(`There is no screen ${unknown.join(', ')}. There are: ${names.join(', ')}.`);
  for (const name of names.filter((each) => chosen.length === 0 || chosen.includes(each))) {
    const failed = (/** @type {Error} */ error) => failures.push(`${name}: ${error.message}`);
    page.on('pageerror', failed);
    // A new document for each screen, so that none depends on the one before.
    await page.goto('about:blank');
    await page.goto(`${gallery.address}#${encodeURIComponent(name)}`);
    await page.evaluate('document.fonts.ready');
    await page.waitForTimeout(150);
    if ((await page.locator('[data-screen]').count()) === 0) failures.push(`${name}: nothing is drawn.`);
    await page.screenshot({ path: `${folder}/${name}-${size.width}.png`, fullPage: true, animations: 'disabled' });
    page.off('pageerror', failed);
  }
  await page.close();
}

await browser.close();
await gallery.close();
for (const failure of new Set(failures)) console.error(failure);
console.log(`The pictures are in ${folder}/.`);
process.exit(failures.length > 0 ? 1 : 0);
