import type { ChildProcess } from 'node:child_process';
import { join } from 'node:path';
import { newSecret } from '../pages/pageServer';
import { startChild } from '../processes/children';
import type { HelperNews, HelperStart, PageFailure, PageInput, PageOrder, PageSize } from './messages';

export type WebPages = {
  /** Gives the address at which a page of the Studio collects the pictures, again and again. */
  open: (id: string, address: string, size: PageSize) => Promise<string>;
  reload: (id: string) => void;
  input: (id: string, events: PageInput[]) => void;
  /** Releases the button that a hand has left pressed. */
  letGo: (id: string) => void;
  close: (id: string) => void;
  /** At once; what was written is cleared away after that. */
  end: () => void;
};

type Given = {
  /** Whose pages may collect pictures. */
  origin: string;
  painted: (id: string) => void;
  failed: (id: string, failure: PageFailure) => void;
  /** The browser has ended by itself, and with it every page. */
  lost: () => void;
};

/** A page that is opened right after the last one has gone finds the browser running. */
const LINGERS_MS = 3000;

/** Pages of the web that nobody sees but as pictures, in a second browser. It runs while there is one. */
export const createWebPages = ({ origin, painted, failed, lost }: Given): WebPages => {
  const open = new Set<string>();
  let helper: { child: ChildProcess; address: Promise<string> } | undefined;
  let leaving: NodeJS.Timeout | undefined;

  const start = () => {
    const child = startChild(process.execPath, [join(import.meta.dirname, 'webPagesHelper.js')], {
      // A group of its own, so that Ctrl+C in a terminal asks the host to quit and does not kill the pages first.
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
    // It ends its browser then, which takes a moment.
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
