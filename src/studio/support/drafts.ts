import type { TicketAttachment } from '../../../bridge/account/contactTickets';
import { createStore, patch, watch } from '../../store';
import { type AcceptedFile, acceptScreenshots, type TicketErrors, type TicketProduct } from './ticketRules';

export type Screenshot = AcceptedFile & {
  id: string;
  /** The object URL of the preview. */
  url: string;
};
/** Texts that were sent without getting an answer, and the ids that the service had before. */
export type Attempt = { texts: readonly string[]; knownIds: readonly string[] };
export type Draft = {
  message: string;
  shots: readonly Screenshot[];
  isBusy: boolean;
  error: string;
  unanswered?: Attempt;
};
export type TicketForm = {
  /** Undefined until the operator types it. */
  fullName?: string;
  email?: string;
  category: string;
  product: TicketProduct;
  includesDetails: boolean;
  /** The service has refused the ticket, perhaps because of the account's own name or email. */
  wasRefused?: boolean;
  errors: TicketErrors;
};

/** The key of a new ticket's draft. The key of a reply is the id of its ticket. */
export const NEW_TICKET = 'new';

const EMPTY: Draft = { message: '', shots: [], isBusy: false, error: '' };
const EMPTY_FORM: TicketForm = { category: '', product: 'Desktop / Studio', includesDetails: true, errors: {} };

const KEPT = 'varnelo:support-drafts:v1';
type KeptDrafts = { written: Record<string, Pick<Draft, 'message' | 'unanswered'>>; form: Partial<TicketForm> };
export type DraftStorage = Pick<Storage, 'getItem' | 'setItem'>;

/** Stores the texts without the screenshots, so that they survive a crash of the page. */
const keptOf = ({ written, form: { errors: _errors, ...form } }: Drafts): KeptDrafts => ({
  written: Object.fromEntries(
    Object.entries(written).flatMap(([key, { message, unanswered }]) =>
      message ? [[key, { message, ...(unanswered && { unanswered }) }]] : [],
    ),
  ),
  form,
});

const readDrafts = (storage: DraftStorage): Drafts => {
  try {
    const { written, form } = JSON.parse(storage.getItem(KEPT) ?? '') as KeptDrafts;
    const drafts = Object.entries(written).map(([key, draft]) => [key, { ...EMPTY, ...draft }]);
    return { written: Object.fromEntries(drafts), form: { ...EMPTY_FORM, ...form } };
  } catch {
    return { written: {}, form: EMPTY_FORM };
  }
};

const release = (shots: readonly Screenshot[]) => {
  for (const { url } of shots) URL.revokeObjectURL(url);
};

export type Drafts = { written: Readonly<Record<string, Draft>>; form: TicketForm };
export const draftOf = (key: string) => (drafts: Drafts) => drafts.written[key] ?? EMPTY;

/** Unsent messages to the support team. They outlive the dialog and the page, but not the account. */
export const createDrafts = (storage: DraftStorage) => {
  const store = createStore<Drafts>(readDrafts(storage));
  const stopKeeping = watch(
    store,
    (drafts) => JSON.stringify(keptOf(drafts)),
    (kept) => {
      try {
        storage.setItem(KEPT, kept);
      } catch {
        // If the storage is full, the drafts last as long as the page.
      }
    },
  );
  let lastShot = 0;

  const read = (key: string): Draft => draftOf(key)(store.getState());
  const change = (key: string, fields: Partial<Draft>) =>
    store.update((drafts) => ({
      ...drafts,
      written: { ...drafts.written, [key]: { ...draftOf(key)(drafts), ...fields } },
    }));

  return {
    store,
    read,
    change,
    changeForm: (fields: Partial<TicketForm>) => patch(store, { form: { ...store.getState().form, ...fields } }),
    addScreenshots: (key: string, files: readonly File[]) => {
      const { shots } = read(key);
      const { accepted, error } = acceptScreenshots(shots.length, files);
      const added = accepted.map((one) => ({ ...one, id: `shot-${++lastShot}`, url: URL.createObjectURL(one.file) }));
      change(key, { shots: [...shots, ...added], error });
    },
    removeScreenshot: (key: string, id: string) => {
      const { shots } = read(key);
      release(shots.filter((shot) => shot.id === id));
      change(key, { shots: shots.filter((shot) => shot.id !== id) });
    },
    /** For a reply that a closed ticket refused. A new ticket that has already been started stays as it is. */
    moveToNewTicket: (key: string) => {
      const { message, shots } = read(key);
      const begun = read(NEW_TICKET);
      if (!message || begun.message || begun.shots.length > 0) return;
      store.update(({ written: { [key]: _moved, ...written }, form }) => ({
        written: { ...written, [NEW_TICKET]: { ...EMPTY, message, shots } },
        form,
      }));
    },
    clear: (key: string) => {
      release(read(key).shots);
      store.update(({ written: { [key]: _sent, ...written }, form }) => ({
        written,
        form: key === NEW_TICKET ? EMPTY_FORM : form,
      }));
    },
    dispose: () => {
      stopKeeping();
      release(Object.values(store.getState().written).flatMap(({ shots }) => shots));
    },
  };
};

/** Throws if a file was deleted or changed since it was chosen. */
export const readScreenshots = (shots: readonly Screenshot[]): Promise<TicketAttachment[]> =>
  Promise.all(
    shots.map(async ({ file, type }) => {
      // Read one byte now: the upload reads the rest, and could not say which file is unreadable.
      await file.slice(0, 1).arrayBuffer();
      const name = file.name || (type === 'image/png' ? 'screenshot.png' : 'screenshot.jpg');
      return { name, type, bytes: file };
    }),
  );
