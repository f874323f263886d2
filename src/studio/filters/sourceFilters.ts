/*
 * Keeps the list of filters on a source valid, edits it, and tells which of them run. The
 * catalogue decides which kinds and settings exist, and both saved data and edited settings are
 * checked against its parameters. Edits find a filter by its id and return a new list, leaving the
 * given one untouched. The answers about transparency and the signature both build on
 * `activeSourceFilters`, so a filter that is off or lacks its file counts in neither.
 */
import { fieldsOf, isRecord } from '../../../bridge/reading';
import {
  defaultFilterSettings,
  type FilterParam,
  type FilterSetting,
  type FilterSettings,
  filterCatalogEntry,
  filterLabel,
} from './catalogue';

/** One step in the processing of a source's picture, before it reaches the canvas. */
export type SourceFilter = {
  /** Unique in its chain. */
  id: string;
  kind: string;
  name: string;
  /** A filter that is off stays in the chain, and is skipped. */
  enabled: boolean;
  settings: FilterSettings;
};
type Chain = readonly SourceFilter[];

export const MOST_FILTERS = 12;
export const LONGEST_FILTER_NAME = 60;

/**
 * Shared by all chains. The counter keeps ids apart when several are made within one millisecond,
 * and the time keeps them apart from those of earlier runs.
 */
let lastNumber = 0;
const newFilterId = (): string => {
  lastNumber += 1;
  return `flt-${Date.now().toString(36)}-${lastNumber.toString(36)}`;
};

/**
 * Gives six lower-case digits, or undefined for anything else. Each digit of a short colour is
 * doubled while the `#` stays, so ` #0F0` becomes `#00ff00`; `#00ff0` has five digits and is
 * refused.
 */
const colourOf = (value: unknown): string | undefined => {
  const text = String(value).trim().toLowerCase();
  if (/^#[0-9a-f]{6}$/.test(text)) return text;
  return /^#[0-9a-f]{3}$/.test(text) ? text.replace(/[0-9a-f]/g, '$&$&') : undefined;
};

/**
 * `Number` alone would turn an empty string into 0 and `[50]` into 50. Both must count as missing,
 * so that the default is used instead.
 */
const numberOf = (value: unknown): number =>
  typeof value === 'number' || (typeof value === 'string' && value.trim() !== '') ? Number(value) : Number.NaN;

const normalizeValue = (param: FilterParam, value: unknown): FilterSetting => {
  switch (param.type) {
    case 'range': {
      // A number outside the range moves to the nearest end: with a range of 1 to 100, 250 becomes
      // 100. What is no finite number, infinity included, becomes the default.
      const number = numberOf(value);
      return Number.isFinite(number) ? Math.min(param.max, Math.max(param.min, number)) : param.default;
    }
    case 'color':
      return colourOf(value) ?? param.default;
    case 'select':
      // Compared strictly, so a value of another type never matches an option.
      return param.options.find((option) => option.value === value)?.value ?? param.default;
    case 'toggle':
      // Only `true` itself switches it on. The text `'true'` and a missing value both read as off.
      return value === true;
    case 'asset':
      return typeof value === 'string' ? value : param.default;
  }
};

/**
 * Goes through the parameters of the kind, not through the given keys. Unknown keys are therefore
 * dropped and missing ones filled in; an unknown kind gives no settings.
 */
export const normalizeFilterSettings = (kind: string, settings: unknown): FilterSettings => {
  const given = fieldsOf(settings);
  const params = filterCatalogEntry(kind)?.params ?? [];
  return Object.fromEntries(params.map((param) => [param.key, normalizeValue(param, given[param.key])]));
};

/**
 * Trimmed before it is cut, so leading spaces don't use up the length. An empty result is falsy
 * and gives way to the label.
 */
const nameOf = (kind: string, name: unknown): string =>
  (typeof name === 'string' && name.trim().slice(0, LONGEST_FILTER_NAME)) || filterLabel(kind);

/**
 * Gives undefined for what is no object or has no kind in the catalogue. Everything else is
 * repaired, and a filter counts as on unless `enabled` is exactly `false`.
 */
const normalizeSourceFilter = (raw: unknown): SourceFilter | undefined => {
  const kind = isRecord(raw) ? String(raw.kind) : '';
  if (!isRecord(raw) || !filterCatalogEntry(kind)) return undefined;
  return {
    id: (typeof raw.id === 'string' && raw.id.trim()) || newFilterId(),
    kind,
    name: nameOf(kind, raw.name),
    enabled: raw.enabled !== false,
    settings: normalizeFilterSettings(kind, raw.settings),
  };
};

/** Turns any value, such as one from a saved file, into a valid chain. */
export const normalizeFilterList = (raw: unknown): SourceFilter[] => {
  const taken = new Set<string>();
  // An empty array vanishes in `flatMap`, so invalid entries are gone before the list is cut and
  // take up none of the twelve places.
  const filters = (Array.isArray(raw) ? raw : []).flatMap((entry) => normalizeSourceFilter(entry) ?? []);
  return filters.slice(0, MOST_FILTERS).map((filter) => {
    // The first filter with an id keeps it, and later ones with the same id get a new one. Edits
    // look filters up by id, so a shared id would change several at once.
    const own = taken.has(filter.id) ? { ...filter, id: newFilterId() } : filter;
    taken.add(own.id);
    return own;
  });
};

/**
 * Tries the plain label, then the label with 2, 3 and so on, and takes the first free name. A
 * number freed by a removal is used again. At most eleven filters exist when this is called, so
 * one of the first twelve names is free.
 */
const uniqueFilterName = (existing: Chain, kind: string): string => {
  const label = filterLabel(kind);
  const isTaken = (wanted: string) => existing.some(({ name }) => name === wanted);
  for (let number = 1; number <= 999; number += 1) {
    const wanted = number === 1 ? label : `${label} ${number}`;
    if (!isTaken(wanted)) return wanted;
  }
  return label;
};

export const addSourceFilter = (list: Chain, kind: string): SourceFilter[] => {
  // A full chain comes back as an unchanged copy, without an error.
  if (list.length >= MOST_FILTERS) return [...list];
  const name = uniqueFilterName(list, kind);
  return [...list, { id: newFilterId(), kind, name, enabled: true, settings: defaultFilterSettings(kind) }];
};

export const removeSourceFilter = (list: Chain, id: string): SourceFilter[] =>
  list.filter((filter) => filter.id !== id);

/**
 * Lays the changed fields over the filter with this id. The other filters stay the same objects,
 * and an unknown id changes none.
 */
const changeFilter = (list: Chain, id: string, change: (filter: SourceFilter) => Partial<SourceFilter>) =>
  list.map((filter) => (filter.id === id ? { ...filter, ...change(filter) } : filter));

export const toggleSourceFilter = (list: Chain, id: string): SourceFilter[] =>
  changeFilter(list, id, ({ enabled }) => ({ enabled: !enabled }));

export const renameSourceFilter = (list: Chain, id: string, name: string): SourceFilter[] =>
  changeFilter(list, id, ({ kind }) => ({ name: nameOf(kind, name) }));

/**
 * The patch goes over the current settings, and the result is checked as a whole. An unusable
 * number in the patch thus gives the default, not the value from before.
 */
export const updateFilterSettings = (list: Chain, id: string, patch: FilterSettings): SourceFilter[] =>
  changeFilter(list, id, ({ kind, settings }) => ({
    settings: normalizeFilterSettings(kind, { ...settings, ...patch }),
  }));

export const resetFilterSettings = (list: Chain, id: string): SourceFilter[] =>
  changeFilter(list, id, ({ kind }) => ({ settings: defaultFilterSettings(kind) }));

/** Moves a filter towards the end of the chain, or towards its beginning if `delta` is negative. */
export const moveSourceFilterBy = (list: Chain, id: string, delta: number): SourceFilter[] => {
  const from = list.findIndex((filter) => filter.id === id);
  const moved = list[from];
  // An unknown id gives index -1, where the array has nothing.
  if (!moved) return [...list];
  // This is the place after the filter has been taken out. Moving `a` in `abc` by 1 leaves `bc`,
  // and inserting at 1 gives `bac`. Fractions are cut off, so 0.5 moves nothing.
  const to = Math.min(list.length - 1, Math.max(0, from + Math.trunc(delta)));
  return list.toSpliced(from, 1).toSpliced(to, 0, moved);
};

const fileParamOf = (kind: string) => filterCatalogEntry(kind)?.params.find((param) => param.type === 'asset');

/** The file that a filter needs, if it needs one. */
export const filterAsset = ({ kind, settings }: SourceFilter) => {
  // Undefined means that the kind takes no file, while an empty address means that its file hasn't
  // been chosen. Callers compare with `''` to tell the two apart.
  const param = fileParamOf(kind);
  return param && { kind: param.accept, address: String(settings[param.key] ?? '') };
};

/** The chain with other addresses for its files. */
export const withFilterFiles = (
  list: Chain,
  addressFor: (address: string, filter: SourceFilter) => string,
): SourceFilter[] =>
  list.map((filter) => {
    const param = fileParamOf(filter.kind);
    const address = param && String(filter.settings[param.key] ?? '');
    // Covers both a kind without a file and a file not yet chosen, so `addressFor` never gets an
    // empty address.
    if (!address) return filter;
    return { ...filter, settings: { ...filter.settings, [param.key]: addressFor(address, filter) } };
  });

/** The filters that run: those that are on, and have the file that they need. */
export const activeSourceFilters = (list: Chain = []): SourceFilter[] =>
  list.filter((filter) => filter.enabled && filterAsset(filter)?.address !== '');

/**
 * Judges a filter by its kind and settings alone; whether it runs has been settled by the caller.
 * A missing opacity counts as 100, which is opaque.
 */
const canMakeTransparent = ({ kind, settings }: SourceFilter): boolean => {
  if (kind === 'chromaKey') return true;
  if (kind === 'colorCorrection') return Number(settings.opacity ?? 100) < 100;
  return kind === 'imageMask' && ['alpha', 'luminance'].includes(String(settings.blendMode));
};

/** True if a filter can make the picture transparent. Then no black may be drawn behind it. */
export const filtersNeedTransparency = (list: Chain = []): boolean =>
  activeSourceFilters(list).some(canMakeTransparent);

/** Identifies the filters that run, whatever their settings. */
export const filterChainSignature = (list: Chain = []): string =>
  activeSourceFilters(list)
    .map(({ kind, id }) => `${kind}:${id}`)
    .join('|');

/** One line that says what a filter does. */
export const filterSummaryText = (filter: SourceFilter): string => {
  const { kind, settings } = filter;
  const needsFile = filterAsset(filter)?.address === '';
  switch (kind) {
    case 'chromaKey': {
      const { keyColor = 'green', customColor, similarity } = settings;
      return `${keyColor === 'custom' ? customColor : keyColor} · similarity ${similarity}%`;
    }
    case 'colorCorrection':
      return `gamma ${settings.gamma}% · contrast ${settings.contrast} · saturation ${settings.saturation}`;
    case 'sharpen':
      return `${settings.amount}%`;
    case 'lut':
      return needsFile ? 'No LUT imported yet' : `${settings.amount}%`;
    case 'imageMask':
      return needsFile ? 'No mask image yet' : `${settings.blendMode} · ${settings.opacity}%`;
    case 'backgroundBlur': {
      // The settings hold the value of the option, while the line shows its label, such as
      // `Strong` for `strong`.
      const strength = filterCatalogEntry(kind)?.params.find(({ key }) => key === 'strength');
      const options = strength?.type === 'select' ? strength.options : [];
      return options.find(({ value }) => value === settings.strength)?.label ?? 'Medium';
    }
    default:
      return '';
  }
};
