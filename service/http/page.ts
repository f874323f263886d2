/*
 * Builds a complete HTML answer with status 200. The title is escaped here, but `content` goes in
 * unchanged, so callers must pass text from outside through `escaped` first.
 */
import { Reply } from './routes';

/**
 * Works in one pass, so the ampersand of a new reference is not escaped again.
 */
export const escaped = (text: string): string =>
  text.replace(/[&<>"']/g, (character) => `&#${character.charCodeAt(0)};`);

/** A small page for a browser; `content` is HTML. */
export const page = (title: string, content: string): Reply =>
  new Reply(
    200,
    `<!doctype html>
<html lang="en">
<meta charset="utf-8">
<meta name="viewport" content="width=device-width">
<title>${escaped(title)}</title>
<link rel="icon" href="data:,">
<style>
  body { max-width: 30rem; margin: 4rem auto; padding: 0 1rem; font: 1rem/1.5 system-ui; }
  label { display: block; margin: 1rem 0; }
  input { display: block; width: 100%; box-sizing: border-box; padding: .5rem; font: inherit; }
  button { padding: .5rem 1.5rem; font: inherit; }
</style>
<h1>${escaped(title)}</h1>
${content}
</html>`,
    { 'content-type': 'text/html; charset=utf-8' },
  );
