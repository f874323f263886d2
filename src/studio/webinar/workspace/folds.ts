import { createStore, patch } from '../../../store';

const KEY = 'varnelo:varbinar:folded:';

type Fold = {
  isFolded: boolean;
  /** The name under which it is stored on this computer. Sections without one start as below each time. */
  keptAs?: string;
};
/** The sections, with their initial state. */
const FOLDS = {
  layout: { isFolded: false, keptAs: 'layout' },
  stage: { isFolded: false, keptAs: 'stage' },
  sources: { isFolded: false, keptAs: 'sources' },
  agenda: { isFolded: true, keptAs: 'agenda-v2' },
  entry: { isFolded: false },
  invite: { isFolded: false },
} satisfies Record<string, Fold>;
export type FoldId = keyof typeof FOLDS;
const ROWS = Object.entries(FOLDS) as [FoldId, Fold][];

/** Keeps which sections of the webinar's panels are folded. */
export const createFolds = (storage: Pick<Storage, 'getItem' | 'setItem'>) => {
  const read = ({ keptAs, isFolded }: Fold): boolean => {
    const kept = keptAs && storage.getItem(KEY + keptAs);
    return kept ? kept === '1' : isFolded;
  };
  const store = createStore(
    Object.fromEntries(ROWS.map(([id, fold]) => [id, read(fold)])) as Readonly<Record<FoldId, boolean>>,
  );
  return {
    store,
    setFolded: (id: FoldId, isFolded: boolean) => {
      patch(store, { [id]: isFolded });
      const { keptAs }: Fold = FOLDS[id];
      try {
        if (keptAs) storage.setItem(KEY + keptAs, isFolded ? '1' : '0');
      } catch {
        // Without storage, it lasts until Studio closes.
      }
    },
  };
};
