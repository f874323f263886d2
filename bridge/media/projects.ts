import { call, type Result, shapedAnswer } from '../declaration';

/** The types of projects, and the few rules that both host and pages apply. */

export const PROJECT_SCHEMA_VERSION = 1;
export const PRESET_SCHEMA_VERSION = 1;

/** The list of presets in one project folder. `folder` identifies the project in every call. */
export type PresetEntry = { id: string; name: string; file: string; createdAt: number; updatedAt: number };
export type ProjectAssetKind = 'image' | 'watermark' | 'media';
export type ProjectAssetEntry = {
  path: string;
  fileName: string;
  byteLength: number;
  kind: ProjectAssetKind;
  sha256?: string;
};
export type ProjectManifest = {
  projectSchemaVersion: number;
  id: string;
  name: string;
  createdAt: number;
  updatedAt: number;
  /** The version of the Studio that created it. */
  appVersion?: string;
  presets: PresetEntry[];
  assets: ProjectAssetEntry[];
};

/** A file that a preset needs. It is on this computer, or exists only as text in the page. */
export type PlannedAsset = {
  path: string;
  fileName: string;
  kind: ProjectAssetKind;
  filePath?: string;
  dataUrl?: string;
};
export type WantedAsset = Pick<PlannedAsset, 'path' | 'fileName'>;

export type ProjectListEntry = {
  folder: string;
  name: string;
  id?: string;
  updatedAt: number;
  createdAt: number;
  presetCount: number;
  schemaVersion: number;
  /** The project's file is damaged or missing. */
  unreadable?: true;
  corrupt?: boolean;
  missing?: boolean;
};

/** Details that a refusal may add to its message. */
export type ProjectTrouble = { corrupt?: boolean; missing?: boolean; quarantinedTo?: string };
export type ProjectResult<Fields = unknown> = Result<Fields> & ProjectTrouble;

/** As read from the files, not yet checked. */
export type ReadProject = { folder: string; dir: string; manifest: unknown };
export type SavedPreset = {
  preset: unknown;
  manifest: unknown;
  /** The names of files that could not be read. The preset was saved without them. */
  unreadable: string[];
};

/** A project may come from another computer, so the path can be anything. */
export const isSafeAssetPath = (path: unknown): path is string =>
  typeof path === 'string' &&
  path.startsWith('assets/') &&
  !/[\\\0]/.test(path) &&
  path.split('/').every((piece) => piece !== '' && piece !== '.' && piece !== '..');

export const newerVersionMessage = (kind: 'project' | 'preset', version: number, known: number): string =>
  `${kind} was created by a newer version of VarNelo Studio (schema ${version} > ${known})`;

const projectFolder = (folder: string) => ({ folder });
const projectManifest = (folder: string, manifest: unknown) => ({ folder, manifest });
const projectRename = (folder: string, newFolder: string, newName: string) => ({ folder, newFolder, newName });
const presetToSave = (folder: string, preset: unknown, assets: PlannedAsset[] = []) => ({
  folder,
  preset,
  assets,
});
const presetById = (folder: string, presetId: string) => ({ folder, presetId });
const presetRename = (folder: string, presetId: string, name: string) => ({ folder, presetId, name });
const presetCopy = (folder: string, presetId: string, newId: string, newName: string) => ({
  folder,
  presetId,
  newId,
  newName,
});
const projectAssets = (folder: string, assets: WantedAsset[]) => ({ folder, assets });

export const projects = {
  domain: 'projects',
  members: {
    list: call<undefined, ProjectResult<{ projects: ProjectListEntry[]; root: string }>>(),
    create: shapedAnswer<ProjectResult<ReadProject>>()(projectManifest),
    save: shapedAnswer<ProjectResult<ReadProject>>()(projectManifest),
    open: shapedAnswer<ProjectResult<ReadProject>>()(projectFolder),
    reveal: shapedAnswer<ProjectResult<{ path: string }>>()(projectFolder),
    rename: shapedAnswer<ProjectResult<ReadProject>>()(projectRename),
    savePreset: shapedAnswer<ProjectResult<SavedPreset>>()(presetToSave),
    loadPreset: shapedAnswer<ProjectResult<{ preset: unknown }>>()(presetById),
    deletePreset: shapedAnswer<ProjectResult<{ manifest: unknown }>>()(presetById),
    renamePreset: shapedAnswer<ProjectResult<SavedPreset>>()(presetRename),
    duplicatePreset: shapedAnswer<ProjectResult<SavedPreset>>()(presetCopy),
    /** Copies files into the image library and returns their new paths. Missing files are left out. */
    takeAssets: shapedAnswer<ProjectResult<{ files: Record<string, string> }>>()(projectAssets),
  },
};
