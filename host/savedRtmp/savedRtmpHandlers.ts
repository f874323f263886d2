/*
 * Answers the page's requests about saved destinations from a store that keeps its data in one
 * JSON file in the profile folder. Each request first has its sender turned into an account id,
 * where an empty text stands for a sender with no rights here. List and save test for that empty
 * text themselves, while reveal, remove and report pass it on and rely on the store to turn it
 * down.
 */
import { join } from 'node:path';
import type { SavedRtmpDestination } from '../../bridge/broadcast/savedRtmp';
import type { Failure, Result } from '../../bridge/declaration';
import type { Page } from '../../shell/index';
import type { Shared } from '../shared';
import { createSavedRtmpStore, refuseSave } from './savedRtmpStore';

type Given = Pick<Shared, 'bridge' | 'mainWindow' | 'account' | 'profileFolder' | 'secrets' | 'log'>;

const NOT_DONE: Failure = { ok: false, message: 'This saved destination could not be read or changed.' };

/** Each user can read and change only their own list, and only from the Studio's own page. */
export const registerSavedRtmpHandlers = ({ bridge, mainWindow, account: session, ...given }: Given) => {
  const store = createSavedRtmpStore({
    file: join(given.profileFolder, 'varnelo-rtmp-saved-v1.json'),
    cipher: given.secrets,
    log: (line) => given.log.warn('destinations', line),
  });
  const accountFor = (sender: Page): string => (mainWindow.isPage(sender) && session.signedInId()) || '';
  // Gives the page one answer for false and for a thrown error. It is needed because the store's
  // remove and report do not catch a failed write, whereas its save does.
  const done = (work: () => boolean): { ok: true } | Failure => {
    try {
      return work() ? { ok: true } : NOT_DONE;
    } catch {
      return NOT_DONE;
    }
  };

  bridge.answer('savedRtmp', 'list', (_request, sender) => {
    const account = accountFor(sender);
    if (!account) return { ok: false, available: false, items: [] };
    return { ok: true, available: store.available(), items: store.list(account) };
  });
  bridge.answer('savedRtmp', 'save', ({ input, id }, sender) => {
    const account = accountFor(sender);
    return account ? store.save(account, input, id) : refuseSave('UNAUTHORIZED');
  });
  bridge.answer('savedRtmp', 'reveal', (id, sender): Result<{ destination: SavedRtmpDestination }> => {
    // An unknown id and a key that cannot be decrypted both come back as undefined, so the page
    // gets the same answer for both.
    const destination = store.reveal(accountFor(sender), id);
    return destination ? { ok: true, destination } : NOT_DONE;
  });
  bridge.answer('savedRtmp', 'remove', (id, sender) => done(() => store.remove(accountFor(sender), id)));
  bridge.answer('savedRtmp', 'report', (outcome, sender) => done(() => store.report(accountFor(sender), outcome)));

  /** The stream keys of the signed-in user. They are masked in everything that leaves this computer. */
  return { savedStreamKeys: () => store.streamKeys(session.signedInId() ?? '') };
};
