/*
 * Connects the page's `app` requests to the parts of the program that are passed in, and keeps no
 * state of its own. Values are looked up when the page asks, not at registration, so a later
 * change of the studio folder or its trouble shows in the next answer.
 */
import { readFile } from 'node:fs/promises';
import { setOwnPriority } from '../../shell/index';
import { resolveBundledAsset } from '../files/bundledAssets';
import { STUDIO_SUBFOLDERS } from '../files/studioFiles';
import type { Shared } from '../shared';
import type { Shutdown } from '../shutdown/shutdown';

type Given = Pick<Shared, 'bridge' | 'mainWindow' | 'origin' | 'clients' | 'urls' | 'studioFiles'> & {
  /** The folder with the built pages. */
  pagesFolder: string;
  confirmClose: Shutdown['handleConfirmClose'];
};

/** Answers a page's questions about the program itself. */
export const registerAppHandlers = ({ bridge, mainWindow, origin, clients, urls, studioFiles, ...given }: Given) => {
  bridge.answer('app', 'version', () => urls.appVersion);
  // The two addresses come after the spread, so they win over metadata of the same name.
  bridge.answer('app', 'environment', () => ({
    ...clients.getDesktopClientMetadata(),
    userApiBaseUrl: clients.userApiBaseUrl(),
    mediaApiBaseUrl: clients.mediaApiBaseUrl(),
  }));
  bridge.answer('app', 'confirmClose', given.confirmClose);
  bridge.answer('app', 'studioFilesPath', () => ({
    root: studioFiles.root(),
    subfolders: STUDIO_SUBFOLDERS,
    trouble: studioFiles.trouble(),
  }));
  bridge.answer('app', 'setBroadcastPriority', ({ active }) => {
    // On air, the sound of every process must keep up even on a busy computer.
    setOwnPriority(active);
    return { ok: true as const };
  });
  bridge.answer('app', 'readBundledAsset', async ({ url }) => {
    // The page supplies the address, so it is resolved against the pages folder and origin first.
    // Without a result, nothing is read.
    const file = resolveBundledAsset(given.pagesFolder, origin, url);
    if (!file) throw new Error('Not a bundled asset');
    return readFile(file);
  });
  // This message gets no answer. What counts is which page sent it, so the sender is passed on and
  // the request ignored.
  bridge.receive('app', 'rendererReady', (_request, sender) => mainWindow.acceptReady(sender));
};
