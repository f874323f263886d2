/*
 * Keeps projects as folders on the disk, each with a manifest, preset files and assets. The public
 * methods find the folder by name, read the manifest, and for a change write it back with a new
 * time. Methods that save a preset share one path, which writes assets, then the preset, then the
 * manifest. Apart from the method that finds a folder to show, they run one after another in a
 * single queue, so that one change cannot overwrite another. Reading accepts a manifest from a
 * newer version, but changing it is refused.
 */
import { lstat, mkdir, readdir, rename, rm } from 'node:fs/promises';
import { basename, join } from 'node:path';
import {
  isSafeAssetPath,
  newerVersionMessage,
  type PlannedAsset,
  PRESET_SCHEMA_VERSION,
  PROJECT_SCHEMA_VERSION,
  type ProjectAssetEntry,
  type ProjectListEntry,
  type ReadProject,
  type SavedPreset,
  type WantedAsset,
} from '../../bridge/media/projects';
import { type Fields, fieldsOf, isRecord } from '../../bridge/reading';
import { createQueue } from '../../shell/index';
import type { ImageLibrary } from '../assets/imageLibrary';
import { fileFailure } from '../files/failures';
import type { HostLog } from '../hostLog/hostLog';
import { takeAssets, writeAssets } from './projectAssets';
import {
  enterFolder,
  isMissing,
  PRESETS_DIR,
  PROJECT_FILE,
  ProjectRefusal,
  placeInside,
  readJson,
  removeLeftovers,
  writeJson,
} from './projectFiles';

/**
 * Manifest lists can contain anything. A value that is not an array becomes an empty list, and
 * items that are not records are dropped.
 */
const recordsOf = (value: unknown): Fields[] => (Array.isArray(value) ? value.filter(isRecord) : []);
/**
 * Gives 0 for whatever is not a finite number, so sorting and comparing versions still work. For
 * example, "3" becomes 3, while undefined and "new" become 0.
 */
const numberOf = (value: unknown): number => (Number.isFinite(Number(value)) ? Number(value) : 0);

/**
 * Replaces the entry with the same key in its place, or adds it at the end. The given list is not
 * changed. With the ids a, b and c, a new entry for b stays second.
 */
const withEntry = (entries: unknown, key: 'id' | 'path', entry: Fields): Fields[] => {
  const known = recordsOf(entries);
  const index = known.findIndex((other) => other[key] === entry[key]);
  return index < 0 ? [...known, entry] : known.with(index, entry);
};

/**
 * Each run of other characters becomes one hyphen, so an id cannot add a folder to the path. For
 * example, "my show/1" gives presets/my-show-1.json.
 */
const presetFileOf = (id: string): string => `${PRESETS_DIR}/${id.replace(/[^A-Za-z0-9._-]+/g, '-')}.json`;

/** The manifest may come from another computer, so its paths are never trusted. */
const isPresetFile = (file: unknown): file is string =>
  typeof file === 'string' && file.startsWith(`${PRESETS_DIR}/`) && isSafeAssetPath(`assets/${file}`);

/**
 * Returns the error instead of throwing it. The "throw" at the call lets TypeScript know that the
 * value is a record afterwards.
 */
const notValid = (kind: string, reason: string) => new ProjectRefusal(`This ${kind} file is not valid: ${reason}`);

/**
 * A newer Studio may have changed the folder since this one opened it. Saving would then lose data that this version
 * does not know.
 */
const refuseNewer = (kind: 'project' | 'preset', version: unknown, known: number) => {
  // A missing or unreadable version counts as 0 and is accepted. With a known version of 1, only 2
  // and above are refused.
  if (numberOf(version) > known) throw notValid(kind, newerVersionMessage(kind, numberOf(version), known));
};

/**
 * The folders in which saving a preset can leave temporary files. The empty list stands for the
 * project folder itself, where the manifest is.
 */
const WRITTEN_FOLDERS = [[], [PRESETS_DIR], ['assets', 'images']];

/**
 * The projects folder is a function and is asked for again whenever it is needed, so no path is
 * kept between calls.
 */
type Given = {
  /** The folder that contains all projects. */
  projectsDir: () => string;
  library: Pick<ImageLibrary, 'adopt'>;
  appVersion: string;
  log: Pick<HostLog, 'info'>;
  now?: () => number;
};

/**
 * Stores the operator's projects. Each is a folder with everything that it needs, so it can be copied to another
 * computer. Every call reads from the disk, and waits for the previous call.
 */
export const createProjectStore = ({ projectsDir, library, appVersion, log, now = Date.now }: Given) => {
  const queue = createQueue();
  // Wraps a public method so that it starts only when its turn comes. The helpers below are not
  // wrapped: a wrapped method that awaited another would wait for a call that is queued behind
  // itself.
  const inTurn =
    <Asked extends unknown[], Answer>(run: (...asked: Asked) => Promise<Answer>) =>
    (...asked: Asked): Promise<Answer> =>
      queue.run(() => run(...asked));

  // Accepts a single folder name. Empty names, ".", names that start with "..", and names with a
  // slash, backslash or null character are refused. This checks only the text, not the disk.
  const placeOf = (folder: unknown): string => {
    const isName = typeof folder === 'string' && /^(?!\.\.)[^/\\\0]+$/.test(folder) && folder !== '.';
    if (!isName) throw new ProjectRefusal('Invalid project name.');
    return join(projectsDir(), folder);
  };
  const enter = async (folder: unknown): Promise<string> => {
    const dir = placeOf(folder);
    try {
      // The name was checked above, but the folder itself may still be a link. Entering it from
      // the projects folder finds that out.
      return await enterFolder(projectsDir(), [basename(dir)]);
    } catch (error) {
      if (isMissing(error)) throw new ProjectRefusal('This project is no longer there.', { missing: true });
      throw error;
    }
  };

  /** Rebuilds a damaged project file from the presets that can be read. */
  const rebuiltManifest = async (dir: string): Promise<Fields | undefined> => {
    const names = await readdir(await enterFolder(dir, [PRESETS_DIR])).catch((): string[] => []);
    const presets: Fields[] = [];
    for (const file of names.filter((name) => name.endsWith('.json')).map((name) => `${PRESETS_DIR}/${name}`)) {
      const preset = await readJson(dir, file).catch(() => undefined);
      // One damaged preset must not prevent the rescue of the others. Without an id, an entry
      // could not be found again, so such a file is skipped too.
      if (!isRecord(preset) || !preset.id) continue;
      const { id, name, createdAt, updatedAt } = preset;
      // The path comes from the file that was really found, not from the id, so the entry leads to
      // an existing file.
      presets.push({ id, name, file, createdAt, updatedAt });
    }
    // With nothing to rescue, the caller reports the damage instead of showing an empty project.
    if (presets.length === 0) return undefined;
    const times = { createdAt: now(), updatedAt: now() };
    // The result exists only in memory until a later change saves it. The list of assets starts
    // empty, but the files in the assets folder are left alone.
    return { projectSchemaVersion: PROJECT_SCHEMA_VERSION, name: basename(dir), ...times, presets, assets: [] };
  };
  const readManifest = async (dir: string): Promise<unknown> => {
    try {
      return await readJson(dir, PROJECT_FILE);
    } catch (error) {
      const { message, trouble } = error as ProjectRefusal;
      // Only a damaged manifest is rebuilt. A missing one is reported as missing, even if the
      // folder contains presets.
      const rebuilt = trouble?.corrupt && (await rebuiltManifest(dir));
      if (rebuilt) return rebuilt;
      const told = trouble?.missing
        ? 'This folder has no project.json.'
        : `The project file could not be read: ${message}`;
      // Passes the details on, so the operator still learns where the damaged file was copied.
      throw new ProjectRefusal(told, trouble);
    }
  };
  // Methods that change an existing project read it here first, so a newer manifest is refused
  // before anything is written.
  const readToChange = async (dir: string): Promise<Fields> => {
    const manifest = await readManifest(dir);
    if (!isRecord(manifest)) throw notValid('project', 'manifest is not an object');
    refuseNewer('project', manifest.projectSchemaVersion, PROJECT_SCHEMA_VERSION);
    return manifest;
  };
  const writeManifest = async (dir: string, manifest: Fields): Promise<Fields> => {
    // A manifest that already names an app version keeps it. Only a missing or empty one gets the
    // current version.
    const written = { ...manifest, appVersion: manifest.appVersion || appVersion };
    await writeJson(dir, PROJECT_FILE, written);
    return written;
  };
  const saveManifest = (dir: string, manifest: Fields) => writeManifest(dir, { ...manifest, updatedAt: now() });

  const entryOf = (manifest: Fields, presetId: unknown): Fields => {
    // The comparison is strict, so the number 5 in a manifest does not match the id "5".
    const entry = recordsOf(manifest.presets).find(({ id }) => id === presetId);
    if (!entry) throw new ProjectRefusal('That preset is not in this project.');
    return entry;
  };
  const readPreset = async (dir: string, { name, file }: Fields): Promise<unknown> => {
    // The path comes from the manifest, so it is checked before anything is opened.
    if (!isPresetFile(file))
      throw new ProjectRefusal(`Preset "${name}" points outside its project and was not opened.`);
    try {
      return await readJson(dir, file);
    } catch (error) {
      const { message, trouble } = error as ProjectRefusal;
      throw new ProjectRefusal(`Preset "${name}" could not be read: ${message}`, trouble);
    }
  };

  // Turns a failed read into a row that says what is wrong. If it rejected, one damaged project
  // would hide the whole list.
  const describe = async (folder: string): Promise<ProjectListEntry> => {
    const unknown = { folder, name: folder, updatedAt: 0, createdAt: 0, presetCount: 0, schemaVersion: 0 };
    try {
      const manifest = await readManifest(join(projectsDir(), folder));
      const { name, id, updatedAt, createdAt, presets, projectSchemaVersion } = fieldsOf(manifest);
      // Takes only values of the expected type. The id is left out unless it is text, because any
      // other value could be impossible to send.
      return {
        folder,
        name: typeof name === 'string' ? name : folder,
        ...(typeof id === 'string' && { id }),
        updatedAt: numberOf(updatedAt),
        createdAt: numberOf(createdAt),
        presetCount: Array.isArray(presets) ? presets.length : 0,
        schemaVersion: numberOf(projectSchemaVersion),
      };
    } catch (error) {
      const { corrupt = false, missing = false } = (error as ProjectRefusal).trouble ?? {};
      return { ...unknown, unreadable: true, corrupt, missing };
    }
  };

  /** Writes the preset before the manifest. A crash in between leaves an extra file, never a missing one. */
  const writePreset = async (
    dir: string,
    given: Fields,
    planned: readonly PlannedAsset[] = [],
  ): Promise<SavedPreset> => {
    // Comes first, so that a refused project gets no new pictures or preset file.
    const manifest = await readToChange(dir);
    const id = String(given.id || `preset-${now()}`);
    const file = presetFileOf(id);
    const known = recordsOf(manifest.presets).some((entry) => entry.id === id);
    // Only a preset that the manifest knows is checked for a newer version. If its old file cannot
    // be read, the save continues and replaces it. Damaged JSON has been copied aside by then, if
    // that was possible.
    const before = known ? await readJson(dir, file).catch(() => undefined) : undefined;
    if (isRecord(before)) refuseNewer('preset', before.presetSchemaVersion, PRESET_SCHEMA_VERSION);

    const { assets, unreadable } = await writeAssets(dir, planned);
    const preset = { ...given, id, updatedAt: now() };
    await writeJson(dir, file, preset);
    // A preset without a creation time gets the time of this save in its manifest entry.
    const { name, createdAt = preset.updatedAt } = given;
    const entry = { id, name, file, createdAt, updatedAt: preset.updatedAt };
    // Starts from the manifest that was read above, so its other fields are kept. Each written
    // asset replaces the entry with the same path or is added.
    const saved = await saveManifest(dir, {
      ...manifest,
      presets: withEntry(manifest.presets, 'id', entry),
      assets: assets.reduce<unknown>((all, asset: ProjectAssetEntry) => withEntry(all, 'path', asset), manifest.assets),
    });
    // The save is complete here. A leftover that cannot be removed must not make it look like a
    // failure, so the results are ignored.
    await Promise.allSettled(WRITTEN_FOLDERS.map((folder) => removeLeftovers(dir, folder)));
    return { preset, manifest: saved, unreadable };
  };
  // Stricter than loading, because the preset will be written again. A newer one could lose fields
  // that this version does not know.
  const readPresetToCopy = async (dir: string, presetId: string): Promise<Fields> => {
    const preset = await readPreset(dir, entryOf(await readToChange(dir), presetId));
    if (!isRecord(preset)) throw notValid('preset', 'preset is not an object');
    refuseNewer('preset', preset.presetSchemaVersion, PRESET_SCHEMA_VERSION);
    return preset;
  };

  return {
    settled: queue.settled,

    listProjects: inTurn(async () => {
      const root = projectsDir();
      await mkdir(root, { recursive: true });
      // A link to a folder does not count as a directory here, so linked projects are not listed.
      const folders = (await readdir(root, { withFileTypes: true })).filter((entry) => entry.isDirectory());
      const projects = await Promise.all(folders.map(({ name }) => describe(name)));
      return { projects: projects.sort((a, b) => b.updatedAt - a.updatedAt), root };
    }),

    createProject: inTurn(async (folder: string, manifest: unknown): Promise<ReadProject> => {
      // Called only for its check. Entering the folder below joins the name to the path without
      // looking at it.
      placeOf(folder);
      await mkdir(projectsDir(), { recursive: true });
      const dir = await enterFolder(projectsDir(), [folder], true);
      // An existing folder is accepted as long as it has no project file. A folder left by an
      // interrupted creation can therefore be used again.
      const isThere = await lstat(join(dir, PROJECT_FILE)).then(
        () => true,
        () => false,
      );
      if (isThere) throw new ProjectRefusal('A project with that name already exists.', { code: 'EXISTS' });
      if (!isRecord(manifest)) throw notValid('project', 'manifest is not an object');
      // The manifest is written last, so a folder with a manifest already has its inner folders.
      for (const inner of [[PRESETS_DIR], ['assets', 'images'], ['assets', 'watermarks'], ['assets', 'media']])
        await enterFolder(dir, inner, true);
      const written = await writeManifest(dir, manifest);
      log.info('file', `[projects] created "${written.name}" at ${dir}`);
      return { folder, dir, manifest: written };
    }),

    openProject: inTurn(async (folder: string): Promise<ReadProject> => {
      const dir = await enter(folder);
      return { folder, dir, manifest: await readManifest(dir) };
    }),

    saveProject: inTurn(async (folder: string, manifest: unknown): Promise<ReadProject> => {
      const dir = await enter(folder);
      // The result is not needed. The given manifest replaces the stored one completely, and this
      // only refuses a project that is newer or cannot be read.
      await readToChange(dir);
      if (!isRecord(manifest)) throw notValid('project', 'manifest is not an object');
      return { folder, dir, manifest: await saveManifest(dir, manifest) };
    }),

    renameProject: inTurn(async (folder: string, newFolder: string, name: string): Promise<ReadProject> => {
      const dir = await enter(folder);
      const target = placeOf(newFolder);
      // If the folder stays the same, only the name in the manifest changes, and finding the
      // folder on the disk is no conflict.
      const isOther = target !== dir;
      const isTaken = await lstat(target).then(
        () => isOther,
        () => false,
      );
      if (isTaken) throw new ProjectRefusal('A project with that name already exists.', { code: 'EXISTS' });
      // The new name is saved before the folder moves. If the move fails, the name stays changed
      // under the old folder, and the message says so.
      const manifest = await saveManifest(dir, { ...(await readToChange(dir)), name });
      if (isOther)
        await rename(dir, target).catch((error) => {
          const reason = fileFailure(error, 'unknown');
          throw new ProjectRefusal(`The project was renamed inside, but the folder could not be renamed: ${reason}`);
        });
      return { folder: newFolder, dir: target, manifest };
    }),

    savePreset: inTurn(async (folder: string, preset: unknown, assets: readonly PlannedAsset[]) => {
      if (!isRecord(preset)) throw notValid('preset', 'preset is not an object');
      return writePreset(await enter(folder), preset, assets);
    }),

    loadPreset: inTurn(async (folder: string, presetId: string) => {
      const dir = await enter(folder);
      const manifest = await readManifest(dir);
      return { preset: await readPreset(dir, entryOf(fieldsOf(manifest), presetId)) };
    }),

    renamePreset: inTurn(async (folder: string, presetId: string, name: string) => {
      const dir = await enter(folder);
      const preset = await readPresetToCopy(dir, presetId);
      // An empty name keeps the old one.
      return writePreset(dir, { ...preset, id: presetId, name: name || preset.name });
    }),

    /** The copy refers to the same pictures, so they are not copied. */
    duplicatePreset: inTurn(async (folder: string, presetId: string, newId: string, newName: string) => {
      const dir = await enter(folder);
      const preset = await readPresetToCopy(dir, presetId);
      // The copy gets its own creation time, and an empty name turns "Morning" into "Morning
      // copy".
      return writePreset(dir, { ...preset, id: newId, name: newName || `${preset.name} copy`, createdAt: now() });
    }),

    deletePreset: inTurn(async (folder: string, presetId: string) => {
      const dir = await enter(folder);
      const manifest = await readToChange(dir);
      const { file } = entryOf(manifest, presetId);
      const presets = recordsOf(manifest.presets).filter(({ id }) => id !== presetId);
      // The manifest is saved before the file is deleted. A crash in between leaves an extra file,
      // not an entry without one.
      const saved = await saveManifest(dir, { ...manifest, presets });
      // Another entry may use the same file, which must then stay.
      const isShared = presets.some((entry) => entry.file === file);
      // The preset is no longer in the manifest, so it does not matter if its file cannot be deleted.
      if (isPresetFile(file) && !isShared)
        await placeInside(dir, file)
          .then((path) => rm(path, { force: true }))
          .catch(() => {});
      return { manifest: saved };
    }),

    takeAssets: inTurn(async (folder: string, wanted: readonly WantedAsset[]) => ({
      files: await takeAssets(await enter(folder), wanted, library),
    })),

    /** The folder to open in the file manager: one project, or all of them. */
    folderToShow: async (folder: unknown): Promise<string> => {
      // Creates the folder first, so there is something to open before the first project exists.
      // This method does not wait in the queue, because it reads and writes no project file.
      await mkdir(projectsDir(), { recursive: true });
      return folder ? enter(folder) : projectsDir();
    },
  };
};
