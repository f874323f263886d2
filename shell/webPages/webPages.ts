import type { ChildProcess } from 'node:child_process';
import { join } from 'node:path';
import { newSecret } from '../pages/pageServer';
import { startChild } from '../processes/children';
import type { HelperNews, HelperStart, PageFailure, PageInput, PageOrder, PageSize } from './messages';

export type WebPages = {
  /** Returns the address from which a page of the Studio reads the pictures. It can connect there repeatedly. */
  open: (id: string, address: string, size: PageSize) => Promise<string>;
  reload: (id: string) => void;
  input: (id: string, events: PageInput[]) => void;
  /** Releases the mouse button if the operator left it pressed. */
  letGo: (id: string) => void;
  close: (id: string) => void;
  /** Ends immediately. Temporary files are removed afterwards. */
  end: () => void;
};

type Given = {
  /** The origin whose pages may read the pictures. */
  origin: string;
  painted: (id: string) => void;
  failed: (id: string, failure: PageFailure) => void;
  /** The browser has ended by itself, and all pages with it. */
  lost: () => void;
};

/** Keeps the browser running for a page that is opened right after the last one was closed. */
const LINGERS_MS = 3000;

/**
 * Runs web pages in a second, invisible browser, and delivers their pictures. The browser runs only while a page is
 * open.
 */
export const createWebPages = ({ origin, painted, failed, lost }: Given): WebPages => {
  const open = new Set<string>();
  let helper: { child: ChildProcess; address: Promise<string> } | undefined;
  let leaving: NodeJS.Timeout | undefined;

  const start = () => {
    const child = startChild(process.execPath, [join(import.meta.dirname, 'webPagesHelper.js')], {
      // A separate process group, so that Ctrl+C in a terminal asks the host to quit instead of killing the pages
      // first.
      detached: true,
      stdio: ['ignore', 'ignore', 'ignore', 'ipc'],
    });
    const secret = newSecret();
    child.send({ origin, secret } satisfies HelperStart, () => {});
    const address = new Promise<string>((ready, refuse) => {
      child.on('message', (news: HelperNews) => {
        if (news.kind === 'ready') ready(`ws://127.0.0.1:${news.port}/${secret}`);
        else if (news.kind === 'painted') painted(news.id);
        else failed(news.id, news);
      });
      const over = () => {
        refuse(new Error('The browser for web pages could not be started.'));
        if (helper?.child !== child) return;
        helper = undefined;
        open.clear();
        lost();
      };
      child.once('exit', over);
      child.once('error', over);
    });
    address.catch(() => {});
    return { child, address };
  };

  const order = (given: PageOrder) => {
    helper?.child.send(given, () => {});
  };
  const end = () => {
    clearTimeout(leaving);
    const { child } = helper ?? {};
    helper = undefined;
    open.clear();
    // The helper then ends its browser, which takes a moment.
    if (child?.connected) child.disconnect();
  };

  return {
    open: async (id, address, size) => {
      clearTimeout(leaving);
      helper ??= start();
      open.add(id);
      order({ kind: 'open', id, address, size });
      return `${await helper.address}/${encodeURIComponent(id)}`;
    },
    reload: (id) => order({ kind: 'reload', id }),
    input: (id, events) => order({ kind: 'input', id, events }),
    letGo: (id) => order({ kind: 'let-go', id }),
    close: (id) => {
      if (!open.delete(id)) return;
      order({ kind: 'close', id });
      if (open.size === 0) leaving = setTimeout(end, LINGERS_MS).unref();
    },
    end,
  };
};
