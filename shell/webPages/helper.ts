/**
 * The helper that controls the second browser. It is a separate process, so that pictures never block the host's event
 * loop. It ends with its browser, with the host, or when no page is left.
 */

import { once } from 'node:events';
import { startHiddenBrowser } from './hiddenBrowser';
import type { HelperNews, HelperStart, PageOrder } from './messages';
import { servePictures } from './pictures';
import { createWebPage, type WebPage } from './webPage';

const pages = new Map<string, WebPage>();
const tell = (news: HelperNews) => process.send?.(news);
const keepForLater = (order: PageOrder) => early.push(order);

const isOrphaned = once(process, 'disconnect');
/** Orders that arrive while the browser is starting. */
const early: PageOrder[] = [];
const start = await new Promise<HelperStart>((started) => {
  process.once('message', (first: HelperStart) => {
    process.on('message', keepForLater);
    started(first);
  });
});

const [browser, pictures] = await Promise.all([
  startHiddenBrowser(() => process.exit(1)),
  servePictures(start, (id, view) => pages.get(id)?.look(view)),
]);
isOrphaned.then(async () => {
  await browser.end();
  process.exit(0);
});

const obey = (order: PageOrder) => {
  const { id } = order;
  const page = pages.get(id);
  switch (order.kind) {
    case 'open':
      pages.set(
        id,
        createWebPage({
          browser,
          address: order.address,
          size: order.size,
          deliver: (png, isExact) => pictures.deliver(id, png, isExact),
          painted: () => tell({ kind: 'painted', id }),
          failed: (failure) => tell({ id, ...failure }),
        }),
      );
      return;
    case 'reload':
      return page?.reload();
    case 'input':
      return page?.input(order.events);
    case 'let-go':
      return page?.letGo();
    case 'close':
      page?.close();
      pages.delete(id);
      return pictures.end(id);
  }
};
process.off('message', keepForLater);
process.on('message', obey);
for (const order of early) obey(order);
tell({ kind: 'ready', port: pictures.port });
