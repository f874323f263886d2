import type { VarNeloBridge } from '../../../../bridge/mainWindow';
import { fieldsOf, isRecord } from '../../../../bridge/reading';
import { keptValue, textsOf } from '../../runtime';
import { type KnownCopy, mergeWorkspaceLayoutStores } from './mergeStores';
import {
  emptyWorkspaceLayoutStore,
  isWorkspaceLayoutStore,
  type LayoutStorage,
  normalizeWorkspaceLayoutStore,
  type WorkspaceLayoutStore,
} from './workspaceLayoutStore';

/** Without this record a deleted preset may return, but none is lost. */
const keptKnowledge = keptValue('varnelo.workspace.synced.v1', (stored): KnownCopy => {
  const { presetIds, deletedPresetIds, writtenAt } = fieldsOf(stored);
  return {
    presetIds: textsOf(presetIds),
    deletedPresetIds: textsOf(deletedPresetIds),
    writtenAt: typeof writtenAt === 'string' ? writtenAt : null,
  };
});

/**
 * The service has an older copy than the one that it confirmed, so it was restored from a backup. Presets that it lacks
 * were not deleted.
 */
const wentBack = (known: KnownCopy, writtenAt: string | null): boolean =>
  known.writtenAt !== null && writtenAt !== null && Date.parse(writtenAt) < Date.parse(known.writtenAt);

/** A newer version of the Studio wrote this copy, and sending ours would destroy it. */
const isFromLaterStudio = (copy: unknown): boolean => isRecord(copy) && Number(copy.schemaVersion) > 2;

type Given = {
  service: Required<NonNullable<VarNeloBridge['workspaceLayout']>>;
  token: () => string;
  accountScope: string;
  storage: LayoutStorage;
  getStore: () => WorkspaceLayoutStore;
  /** Called when the service's copy had something new. */
  onMerged: (store: WorkspaceLayoutStore) => void;
  /** Called when the service's copy has been merged. */
  onAnswered: () => void;
};

/**
 * Synchronizes the layouts of this computer with those on the service. It always reads first, since another computer
 * may have saved a preset meanwhile. If sending fails, the copies still differ the next time, so it is sent then.
 */
export const createLayoutSync = ({ service, token, accountScope, storage, getStore, onMerged, onAnswered }: Given) => {
  let isRunning = false;
  let isWanted = false;
  let isDisposed = false;

  const remember = (known: KnownCopy) => keptKnowledge.save(storage, known);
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
    const before = keptKnowledge.load(storage);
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
    const deletedSince = keptKnowledge.load(storage).deletedPresetIds.filter((id) => held.includes(id));
    remember({ presetIds: held, deletedPresetIds: deletedSince, writtenAt: saved.updatedAt });
  };

  const synchronize = async () => {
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
    synchronize,
    presetDeleted: (id: string) => {
      const known = keptKnowledge.load(storage);
      remember({ ...known, deletedPresetIds: [...known.deletedPresetIds, id] });
    },
    dispose: () => {
      isDisposed = true;
    },
  };
};
