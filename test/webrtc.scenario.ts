/*
 * Publishes a stream from a browser page to a running service and previews it in the same page,
 * checking the words that the preview reports. The service starts first and gives the ingest and
 * the token; the page's module is then loaded into the browser and driven through its handle.
 */
import { expect, onTestFinished, test } from 'vitest';
import type { WhipIngest } from '../bridge/broadcast/stream';
import { startService } from './harness/service';
import { launchBrowser, serveSources } from './harness/sourceServer';
import { eventually } from './harness/studio';
import type * as webrtc from './webrtc/page';

const openPage = async () => {
  const server = await serveSources({ optimizeDeps: { noDiscovery: true } });
  server.middlewares.use('/blank', (_request, response) => response.end('<!doctype html>'));
  onTestFinished(() => server.close());
  // The service accepts only the Studio's own pages.
  const { host } = new URL(server.resolvedUrls?.local[0] ?? '');
  // Maps the accepted host name to the development server, so the page has the origin
  // studio.localhost while its files come from there.
  const browser = await launchBrowser([`--host-resolver-rules=MAP studio.localhost:80 ${host}`]);
  onTestFinished(() => browser.close());
  const page = await browser.newPage();
  await page.goto('http://studio.localhost/blank');
  return page.evaluateHandle<typeof webrtc>('import("/test/webrtc/page.ts")');
};

test('the stream that one page publishes can be previewed, and the preview reports its end', async () => {
  const service = await startService();
  onTestFinished(service.end);
  const { accessToken } = await service.createAccount();
  const opened = await fetch(`${service.media}/webrtc/owner-ingest`, {
    method: 'POST',
    headers: { authorization: `Bearer ${accessToken}`, 'x-app-version': '3.0.0', 'content-type': 'application/json' },
    body: JSON.stringify({ selectedDestinations: [{ serverURL: 'rtmp://127.0.0.1:1/live' }] }),
  });
  const { streamId, shortUserToken, ingest } = (await opened.json()) as Record<string, string> & { ingest: WhipIngest };
  const page = await openPage();
  const preview = (token = '') =>
    page.evaluateHandle((inPage, given) => inPage.preview(given.url, given), {
      url: `${service.media}/webrtc/whep/${streamId}`,
      token,
    });
  // Looks at the newest word only, so the calls below also fix the order: flowing, still,
  // frames-stalled.
  const lastHeard = (word: string) =>
    eventually(() => page.evaluate(({ heard }, wanted) => heard.at(-1) === wanted, word));

  const publication = await page.evaluateHandle(({ publish }, given) => publish(given), ingest);
  await expect(preview('wrong')).rejects.toThrow(/status 401\. Server said: .*does not accept/);
  const shown = await preview(shortUserToken);
  await lastHeard('flowing');
  await publication.evaluate(({ stop }) => stop());
  await lastHeard('still');
  await lastHeard('frames-stalled');

  // Stopping twice at once may send only one DELETE. For a path such as /whip/1 the second part is
  // whip, and it comes first because the publisher stopped first.
  await shown.evaluate(({ stop }) => Promise.all([stop(), stop()]));
  const deleted = (await service.requests()).filter(({ method }) => method === 'DELETE');
  expect(deleted.map(({ path }) => path.split('/')[1])).toEqual(['whip', 'whep']);
});
