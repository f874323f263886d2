import { createStore, patch } from '../../../store';

const KEY = 'varnelo:varbinar:folded:';

type Fold = {
  isFolded: boolean;
  /** Under which name it is kept on this computer. The others begin anew with each start. */
  keptAs?: string;
};
/** Before anybody has folded them or opened them. */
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

/** Which sections of the webinar's panels are folded away. */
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
        // Then it holds until the Studio is closed.
      }
    },
  };
};
