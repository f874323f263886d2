/*
 * Builds and checks the two kinds of JSON record that projects consist of: the manifest of a
 * project and its presets. New records get a cleaned name, a generated id and the current schema
 * version. Records that come from a file pass through one shared check, which either collects the
 * faults or calls a reader that fills gaps with defaults. The search for forbidden fields guards
 * both directions: it makes the writing of a preset throw, and it makes the reading of a file
 * fail.
 */
import {
  isSafeAssetPath,
  newerVersionMessage,
  PRESET_SCHEMA_VERSION,
  PROJECT_SCHEMA_VERSION,
  type PresetEntry,
  type ProjectAssetEntry,
  type ProjectManifest,
} from '../../../bridge/media/projects';
import { fieldsOf, isRecord } from '../../../bridge/reading';
import { finiteOr, listOf, type UnknownRecord } from '../composition';

/**
 * Counted in visible characters, not in UTF-16 units. The limit in bytes applies as well, and
 * whichever is reached first ends the name.
 */
export const LONGEST_NAME = 80;
/** The longest folder name that file systems accept. */
const LONGEST_NAME_BYTES = 255;
/**
 * Windows reserves these names for devices in upper and lower case, so a folder cannot simply be
 * called "con".
 */
const DEVICE_NAME = /^(con|prn|aux|nul|com[1-9]|lpt[1-9])$/i;

const bytesOf = (text: string): number => new TextEncoder().encode(text).length;

/** Cuts between whole characters, so that no emoji is split. */
const cutName = (name: string): string => {
  let cut = '';
  const characters = [...new Intl.Segmenter().segment(name)].slice(0, LONGEST_NAME);
  for (const { segment } of characters) {
    // The size is tested before the character is added, so the result never exceeds the limit.
    // With an emoji of 4 bytes, 63 fit (252 bytes) and the 64th would make 256.
    if (bytesOf(cut + segment) > LONGEST_NAME_BYTES) break;
    cut += segment;
  }
  return cut;
};

/** A project's name is also the name of its folder, so it must be valid on every system. */
export const sanitizeProjectName = (name: string): string => {
  // Forbidden characters become spaces before runs of spaces are merged, so "My: Show?" does not
  // keep a double space. Leading dots and spaces go last, when nothing can put a new space in
  // front.
  const allowed = name
    // biome-ignore lint/suspicious/noControlCharactersInRegex: no file system accepts them.
    .replace(/[<>:"/\\|?*\u0000-\u001f]/g, ' ')
    .replace(/\s+/g, ' ')
    .replace(/^[. ]+/, '');
  // The end is trimmed after the cut, because the cut itself can expose a dot or a space: 78
  // letters followed by ". more" are cut to 80 characters ending in ". ", and 78 remain. A name of
  // which nothing is left gets the default.
  const clean = cutName(allowed).replace(/[. ]+$/, '') || 'Untitled Project';
  // The suffix cannot break the length limits, since a device name has at most four letters.
  return DEVICE_NAME.test(clean) ? `${clean} Project` : clean;
};

/**
 * Gives ids such as "preset-1700000000000-k3x9a". The random letters keep two ids apart that are
 * made in the same millisecond.
 */
const newId = (kind: string, letters: number, now: number): string => {
  const random = crypto.getRandomValues(new Uint8Array(letters));
  // Each random byte becomes exactly one base-36 digit: 35 gives "z", and 36 starts again at "0".
  return `${kind}-${now}-${[...random].map((value) => (value % 36).toString(36)).join('')}`;
};
export const newPresetId = (now = Date.now()): string => newId('preset', 5, now);

export const newProjectManifest = (name: string, now = Date.now()): ProjectManifest => ({
  projectSchemaVersion: PROJECT_SCHEMA_VERSION,
  id: newId('project', 6, now),
  name: sanitizeProjectName(name),
  createdAt: now,
  updatedAt: now,
  presets: [],
  assets: [],
});

/** People share projects, so they must not hold sign-ins, keys or destinations. */
const NEVER_STORED = new Set([
  'token',
  'refreshtoken',
  'accesstoken',
  'idtoken',
  'authtoken',
  'usertoken',
  'shortusertoken',
  'streamkey',
  'destinations',
  'destinationdraft',
  'relays',
  'password',
  'secret',
  'clientsecret',
  'apikey',
  'privatekey',
  'signingkey',
  'certificate',
  'user',
  'oauth',
  'credential',
]);
/** The keys of these records are names that the operator has given, such as a channel called "User". */
const NAMED_BY_OPERATOR = new Set(['channels', 'sourceCustomNames', 'sourceAssetNames']);

/**
 * Walks the whole value and returns the path of each forbidden field, such as
 * "presets[0].streamKey". areNames says that the keys of this one record are names and not fields,
 * so they are not compared with the list.
 */
export const findNeverStoredFields = (value: unknown, path = '', areNames = false): string[] => {
  if (Array.isArray(value)) return value.flatMap((entry, index) => findNeverStoredFields(entry, `${path}[${index}]`));
  if (!isRecord(value)) return [];
  return Object.entries(value).flatMap(([key, member]) => {
    const place = path ? `${path}.${key}` : key;
    // Keys are compared in lower case, so entries of NEVER_STORED must be written in lower case to
    // match. The walk does not go below a forbidden field, which is reported once as a whole.
    if (!areNames && NEVER_STORED.has(key.toLowerCase())) return [place];
    // The exemption lasts for one level: a channel may be called "User", but a password inside
    // that channel is still found. A channel that is itself called "channels" does not exempt its
    // own members.
    return findNeverStoredFields(member, place, !areNames && NAMED_BY_OPERATOR.has(key));
  });
};

export type ProjectPreset = {
  presetSchemaVersion: number;
  id: string;
  name: string;
  createdAt: number;
  updatedAt: number;
  workspace: UnknownRecord;
};

/**
 * Throws instead of dropping forbidden fields, so a caller never gets a record that differs
 * silently from the workspace it gave.
 */
export const makePresetRecord = (given: Pick<ProjectPreset, 'id' | 'name' | 'workspace'> & { createdAt?: number }) => {
  const forbidden = findNeverStoredFields(given.workspace);
  if (forbidden.length > 0)
    throw new Error(`Refusing to write a preset containing fields that must never be stored: ${forbidden.join(', ')}`);
  const now = Date.now();
  // The order of the spread matters: a given createdAt replaces the current time, while updatedAt
  // comes last and is set anew each time.
  return { presetSchemaVersion: PRESET_SCHEMA_VERSION, createdAt: now, ...given, updatedAt: now };
};

/** The content of a file, or all its faults. */
export type Checked<Value> = { value: Value } | { errors: string[] };

const timesOf = ({ createdAt, updatedAt }: UnknownRecord) => ({
  createdAt: finiteOr(createdAt, Date.now()),
  updatedAt: finiteOr(updatedAt, Date.now()),
});
/**
 * Text of nothing but spaces counts as missing.
 */
const isText = (value: unknown): value is string => typeof value === 'string' && value.trim() !== '';

/** Checks what both kinds of file share. For a file of a newer Studio, only its version is reported. */
const check = <Value>(
  kind: 'project' | 'preset',
  record: UnknownRecord,
  others: string[],
  read: () => Value,
): Checked<Value> => {
  const field = `${kind}SchemaVersion`;
  const known = kind === 'project' ? PROJECT_SCHEMA_VERSION : PRESET_SCHEMA_VERSION;
  // A missing or unusable version becomes 0, which is reported below as missing or invalid.
  const version = finiteOr(record[field], 0);
  // This returns before the other checks, because a newer format may break today's rules without
  // being faulty.
  if (version > known) return { errors: [newerVersionMessage(kind, version, known)] };
  // The raw record is searched, not the result of read, so a file is refused even for a forbidden
  // field that the reader would have dropped.
  const forbidden = findNeverStoredFields(record).join(', ');
  const errors = [
    ...(version < 1 ? [`missing or invalid ${field}`] : []),
    ...(isText(record.name) ? [] : [`missing ${kind} name`]),
    ...others,
    ...(forbidden
      ? [`${kind === 'project' ? 'manifest' : kind} contains fields that must never be stored: ${forbidden}`]
      : []),
  ];
  // read runs only when there are no errors. The readers rely on this when they convert the name
  // and the version without testing them again.
  return errors.length > 0 ? { errors } : { value: read() };
};

const readPresetEntry = (entry: UnknownRecord): PresetEntry[] => {
  // An entry without an id or a file cannot be opened, so it is dropped by returning an empty list
  // to flatMap. The other entries stay.
  const { id, name, file } = entry;
  if (!isText(id) || !isText(file)) return [];
  return [{ id, file, name: typeof name === 'string' ? name : id, ...timesOf(entry) }];
};

/**
 * Expects entries whose path has been checked already. A missing file name is taken from the path,
 * so "assets/images/a.png" gives "a.png", and an unknown kind counts as an image.
 */
const readAssetEntry = ({ path, fileName, byteLength, kind, sha256 }: UnknownRecord): ProjectAssetEntry => ({
  path: String(path),
  fileName: isText(fileName) ? fileName : (String(path).split('/').at(-1) ?? 'asset'),
  byteLength: finiteOr(byteLength, 0),
  kind: kind === 'watermark' || kind === 'media' ? kind : 'image',
  ...(typeof sha256 === 'string' && { sha256 }),
});

export const checkProjectManifest = (file: unknown): Checked<ProjectManifest> => {
  if (!isRecord(file)) return { errors: ['manifest is not an object'] };
  // An entry whose path leads out of the project is left out. The rest of the project still opens.
  const assets = listOf(file.assets).filter((entry) => isRecord(entry) && isSafeAssetPath(entry.path));
  const others = Array.isArray(file.presets) ? [] : ['presets must be an array'];
  return check('project', file, others, () => {
    // Read once, so that the fallback id and createdAt hold the same moment. For a file that has a
    // createdAt but no id, the id is therefore the same at each opening.
    const times = timesOf(file);
    return {
      projectSchemaVersion: Number(file.projectSchemaVersion),
      id: isText(file.id) ? file.id : `project-${times.createdAt}`,
      name: String(file.name),
      ...times,
      ...(typeof file.appVersion === 'string' && { appVersion: file.appVersion }),
      presets: listOf(file.presets).filter(isRecord).flatMap(readPresetEntry),
      assets: assets.filter(isRecord).map(readAssetEntry),
    };
  });
};

export const checkPreset = (file: unknown): Checked<ProjectPreset> => {
  if (!isRecord(file)) return { errors: ['preset is not an object'] };
  const { workspace } = file;
  return check('preset', file, isRecord(workspace) ? [] : ['missing workspace'], () => {
    const times = timesOf(file);
    return {
      presetSchemaVersion: Number(file.presetSchemaVersion),
      id: isText(file.id) ? file.id : `preset-${times.createdAt}`,
      name: String(file.name),
      ...times,
      workspace: fieldsOf(workspace),
    };
  });
};
