import type { VarNeloBridge } from '../../../../bridge/mainWindow';
import { fieldsOf, isRecord } from '../../../../bridge/reading';
import { type KnownCopy, mergeWorkspaceLayoutStores, nothingKnown } from './mergeStores';
import {
  emptyWorkspaceLayoutStore,
  isWorkspaceLayoutStore,
  type LayoutStorage,
  normalizeWorkspaceLayoutStore,
  type WorkspaceLayoutStore,
} from './workspaceLayoutStore';

const KNOWN_KEY = 'varnelo.workspace.synced.v1';

const textsOf = (value: unknown): string[] =>
  Array.isArray(value) ? value.filter((entry) => typeof entry === 'string') : [];

const readKnownCopy = (storage: LayoutStorage): KnownCopy => {
  try {
    const stored = fieldsOf(JSON.parse(storage.getItem(KNOWN_KEY) ?? 'null'));
    return {
      presetIds: textsOf(stored.presetIds),
      deletedPresetIds: textsOf(stored.deletedPresetIds),
      writtenAt: typeof stored.writtenAt === 'string' ? stored.writtenAt : null,
    };
  } catch {
    return nothingKnown;
  }
};

/** A copy older than one that the service has confirmed: it was restored, and what it lacks was never deleted. */
const wentBack = (known: KnownCopy, writtenAt: string | null): boolean =>
  known.writtenAt !== null && writtenAt !== null && Date.parse(writtenAt) < Date.parse(known.writtenAt);

/** A copy that a later version of the Studio wrote. Sending ours would destroy it. */
const isFromLaterStudio = (copy: unknown): boolean => isRecord(copy) && Number(copy.schemaVersion) > 2;

type Given = {
  service: Required<NonNullable<VarNeloBridge['workspaceLayout']>>;
  token: () => string;
  accountScope: string;
  storage: LayoutStorage;
  getStore: () => WorkspaceLayoutStore;
  /** Called when the service's copy has brought something new. */
  onMerged: (store: WorkspaceLayoutStore) => void;
  /** What the service holds is known, and has been taken over. */
  onAnswered: () => void;
};

/**
 * Keeps the service's copy of the layouts and this computer's copy together. Nothing is sent before the service has
 * said what it holds: another computer may have saved a preset meanwhile. What could not be sent differs from the
 * service's copy the next time, so it is sent then.
 */
export const createLayoutSync = ({ service, token, accountScope, storage, getStore, onMerged, onAnswered }: Given) => {
  let isRunning = false;
  let isWanted = false;
  let isDisposed = false;

  const remember = (known: KnownCopy) => {
    try {
      storage.setItem(KNOWN_KEY, JSON.stringify(known));
    } catch {
      // Without it a deleted preset may come back, and none is lost.
    }
  };
  const presetIdsOf = (store: WorkspaceLayoutStore) =>
    (store.accounts[accountScope]?.userPresets ?? []).map(({ id }) => id);

  const exchange = async () => {
    const given = token();
    if (!given) return;
    const isLate = () => isDisposed || token() !== given;

    const loaded = await service.load({ token: given });
    if (isLate() || !loaded.ok || isFromLaterStudio(loaded.layout)) return;
    const hasCopy = isWorkspaceLayoutStore(loaded.layout);
    const remote = hasCopy ? normalizeWorkspaceLayoutStore(loaded.layout) : emptyWorkspaceLayoutStore();
    const before = readKnownCopy(storage);
    const isRestored = !hasCopy || wentBack(before, loaded.updatedAt);
    const known = isRestored ? { ...before, presetIds: [] } : before;
    const local = getStore();
    const merged = mergeWorkspaceLayoutStores({ local, remote, accountScope, known });
    remember({ ...known, presetIds: presetIdsOf(remote), writtenAt: loaded.updatedAt });
    if (JSON.stringify(merged) !== JSON.stringify(local)) onMerged(merged);
    onAnswered();

    const sent = getStore();
    if (JSON.stringify(sent) === JSON.stringify(remote)) return;
    const saved = await service.save({ token: given, layout: sent });
    if (isLate() || !saved.ok) return;
    const held = presetIdsOf(sent);
    const deletedSince = readKnownCopy(storage).deletedPresetIds.filter((id) => held.includes(id));
    remember({ presetIds: held, deletedPresetIds: deletedSince, writtenAt: saved.updatedAt });
  };

  const synchronise = async () => {
    isWanted = true;
    if (isRunning) return;
    isRunning = true;
    while (isWanted && !isDisposed) {
      isWanted = false;
      await exchange().catch(() => {});
    }
    isRunning = false;
  };

  return {
    synchronise,
    presetDeleted: (id: string) => {
      const known = readKnownCopy(storage);
      remember({ ...known, deletedPresetIds: [...known.deletedPresetIds, id] });
    },
    dispose: () => {
      isDisposed = true;
    },
  };
};
