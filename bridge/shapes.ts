import type { PlannedAsset, WantedAsset } from './projects';

/** Requests that the bridge builds from positional arguments, with the limits that hosts rely on. */

const text = (value: unknown, longest = Number.POSITIVE_INFINITY): string => String(value || '').slice(0, longest);
const number = (value: unknown): number => Number(value ?? 0);
const list = (value: unknown): unknown[] => (Array.isArray(value) ? value : []);
const record = (value: unknown): Record<string, unknown> =>
  typeof value === 'object' && value !== null ? (value as Record<string, unknown>) : {};

export const activeOnly = (active: boolean) => ({ active: active === true });
export const enabledAsGiven = (enabled: boolean) => ({ enabled });
export const kindAsGiven = (kind: string) => ({ kind });
export const addressText = (url: string) => ({ url: text(url) });
export const excludedSources = (excluded: boolean, sourceIds: readonly string[]) => ({
  excluded: excluded === true,
  sourceIds: list(sourceIds).map(String),
});

export const windowById = (windowId: string) => ({ windowId });

export const projectFolder = (folder: string) => ({ folder });
export const projectManifest = (folder: string, manifest: unknown) => ({ folder, manifest });
export const projectRename = (folder: string, newFolder: string, newName: string) => ({ folder, newFolder, newName });
export const presetToSave = (folder: string, preset: unknown, assets: PlannedAsset[] = []) => ({
  folder,
  preset,
  assets,
});
export const presetById = (folder: string, presetId: string) => ({ folder, presetId });
export const presetRename = (folder: string, presetId: string, name: string) => ({ folder, presetId, name });
export const presetCopy = (folder: string, presetId: string, newId: string, newName: string) => ({
  folder,
  presetId,
  newId,
  newName,
});
export const projectAssets = (folder: string, assets: WantedAsset[]) => ({ folder, assets });

export type SessionState = { isVero: boolean; isStartingVero: boolean; isRecording: boolean };
export const sessionState = (state?: Partial<SessionState>): SessionState => ({
  isVero: Boolean(state?.isVero),
  isStartingVero: Boolean(state?.isStartingVero),
  isRecording: Boolean(state?.isRecording),
});

export const profileLines = (lines: unknown) => ({ lines: Array.isArray(lines) ? lines : [lines] });

export const refreshTokenOnly = (payload: { refreshToken?: string }) => ({ refreshToken: text(payload?.refreshToken) });

export const preparedSource = (payload: { sourceId: string; requestId: string; generation: number }) => ({
  sourceId: text(payload?.sourceId),
  requestId: text(payload?.requestId),
  generation: number(payload?.generation),
});
export const snapshotSource = (payload: { sourceId: string; width: number; height: number }) => ({
  sourceId: text(payload?.sourceId),
  width: number(payload?.width),
  height: number(payload?.height),
});
export const resetReason = (reason: string) => ({ reason: text(reason) });

const waitingIds = (ids: unknown) =>
  list(ids)
    .slice(0, 50)
    .map((id) => text(id, 160));
export const admissionNotice = (payload: { ids: string[]; title: string; body: string; buttons: unknown[] }) => ({
  ids: waitingIds(payload?.ids),
  title: text(payload?.title, 120),
  body: text(payload?.body, 240),
  buttons: list(payload?.buttons)
    .slice(0, 5)
    .map(record)
    .map((button) => ({
      label: text(button.label, 40),
      action: button.action === 'decline' ? ('decline' as const) : ('approve' as const),
      ids: waitingIds(button.ids),
      style: button.style === 'critical' ? ('critical' as const) : ('success' as const),
    })),
});

export const processAudioSource = (id: string, sourceId: string) => ({
  id: text(id, 80),
  sourceId: text(sourceId, 64),
});
export const processAudioId = (id: string) => ({ id: text(id, 80) });
export const dawInstance = (instanceId: string) => ({ instanceId: text(instanceId, 160) });

export type SavedRtmpInput = { name: string; rtmpUrl: string; streamKey: string; platform?: string };
export const savedRtmpInput = (input: SavedRtmpInput, id?: string) => ({
  input: {
    name: text(input?.name, 80),
    // Longer ones than can be saved must arrive as such: one that is cut here would be saved without its end.
    rtmpUrl: text(input?.rtmpUrl, 2048),
    streamKey: text(input?.streamKey, 512),
    platform: text(input?.platform ?? 'rtmp', 20),
  },
  id: text(id, 32),
});
export const savedRtmpId = (id: string) => text(id, 32);
export const savedRtmpReport = (report: { rtmpUrl: string; streamKey: string; ok: boolean; message?: string }) => ({
  rtmpUrl: text(report?.rtmpUrl, 500),
  streamKey: text(report?.streamKey, 500),
  ok: Boolean(report?.ok),
  message: text(report?.message, 160),
});

export const logEvent = (level: string, category: string, message: string) => ({ level, category, message });
export const logName = (name: string) => ({ name });
export const logNames = (names: readonly string[] = []) => ({ names });
