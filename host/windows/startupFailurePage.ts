/*
 * Builds the failure page as a single data: address, with the styles and the logo inside it, so
 * that showing it needs no server and no further file. Its link leads back to the entry address,
 * which is how the operator tries again.
 */
import { readFileSync } from 'node:fs';
import { join } from 'node:path';

/**
 * Tried in this order, and the first folder with a readable logo wins.
 */
const WORDMARK_PLACES = [['dist'], ['public'], ['src', 'assets']];

const wordmark = (appFolder: string): string => {
  for (const place of WORDMARK_PLACES) {
    try {
      const image = readFileSync(join(appFolder, ...place, 'varnelo-wordmark.svg')).toString('base64');
      return `<img src="data:image/svg+xml;base64,${image}" alt="varnelo">`;
    } catch {
      // The logo may be in the next folder. The page also works without it.
    }
  }
  return '';
};

/** A page without any other files, shown when the Studio's own page did not open. */
export const startupFailurePage = (appFolder: string, entryAddress: string): string => {
  // The ampersand must be replaced first. Otherwise the one in a new &quot; would be escaped
  // again, and the link would contain the wrong address.
  const address = entryAddress.replaceAll('&', '&amp;').replaceAll('"', '&quot;');
  const document = `<!doctype html>
<html lang="en">
<meta charset="utf-8">
<title>VarNelo Studio</title>
<style>
  body { display: grid; place-items: center; min-height: 100vh; margin: 0; background: #050712; color: #f4eee3;
    font: 400 13px/18px Inter, system-ui, sans-serif; }
  main { width: 360px; padding: 24px; border-radius: 8px; background: #141829; }
  img { display: block; height: 18px; margin-bottom: 24px; }
  h1 { margin: 0 0 8px; font: 600 18px/24px Inter, system-ui, sans-serif; }
  p { margin: 0 0 24px; color: #b9b5b8; }
  a { display: block; border-radius: 4px; background: #b980ff; color: #050712; font-weight: 600; line-height: 40px;
    text-align: center; text-decoration: none; }
  a:focus-visible { outline: 2px solid #f4eee3; outline-offset: 2px; }
</style>
<main id="startup-error">
  ${wordmark(appFolder)}
  <h1>Studio needs to reload</h1>
  <p>Studio did not finish opening. Reload the interface. If this happens again, the diagnostic log contains details for support.</p>
  <a href="${address}">Reload Studio</a>
</main>`;
  // Without the encoding, the first # of a colour in the styles would start the address's fragment
  // and cut the document off there.
  return `data:text/html;charset=utf-8,${encodeURIComponent(document)}`;
};
