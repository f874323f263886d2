/** The kinds of filters, in the order in which they are offered, with their settings. */

export type FilterSetting = number | string | boolean;
/**
 * Keyed by the `key` of a filter's parameters. The type ties no key to its kind of value, so a
 * reader has to check what it gets.
 */
export type FilterSettings = Record<string, FilterSetting>;

type Described = { key: string; label: string; help?: string };
export type FilterOption = { value: string; label: string };
/**
 * `type` decides which other fields exist and what `default` may be: a number for a range, a
 * boolean for a toggle, a string for the rest.
 */
export type FilterParam = Described &
  (
    | { type: 'range'; min: number; max: number; default: number; unit?: string }
    | { type: 'select'; options: readonly FilterOption[]; default: string }
    | { type: 'color'; default: string }
    | { type: 'toggle'; default: boolean }
    /** A file: the address of its copy among Studio's files, or the file itself as a data URL. */
    | { type: 'asset'; accept: 'lut' | 'image'; default: string }
  );

/**
 * The compiler does not ask for a catalogue entry for each kind. One that is added here alone gets
 * the label 'Filter' and empty settings from the lookups below.
 */
export type FilterKind = 'chromaKey' | 'colorCorrection' | 'sharpen' | 'lut' | 'imageMask' | 'backgroundBlur';
export type FilterCatalogEntry = {
  kind: FilterKind;
  label: string;
  description: string;
  params: readonly FilterParam[];
  /** A parameter that is shown only while another one has this value. */
  visibleWhen?: Readonly<Record<string, { key: string; equals: string }>>;
};

/**
 * The three numbers are the minimum, the maximum and the default, in that order. Nothing checks
 * that the default lies between the limits.
 */
const range = (
  key: string,
  label: string,
  [min, max, usual]: readonly [number, number, number],
  more: { unit?: string; help?: string } = {},
): FilterParam => ({ key, label, type: 'range', min, max, default: usual, ...more });
/**
 * Values stay whole percentages: a default of 40 is stored as 40, not as 0.4. Without a help text
 * the `help` key is left out rather than set to undefined.
 */
const percent = (key: string, label: string, limits: readonly [number, number, number], help?: string) =>
  range(key, label, limits, { unit: '%', ...(help && { help }) });

/**
 * This object and the three after it are shared by several entries, so a new limit or default here
 * changes each filter that lists it. Opacity, for one, belongs to the chroma key, the color
 * correction and the image mask.
 */
const OPACITY = percent('opacity', 'Opacity', [0, 100, 100]);
/**
 * The limits lie a factor of four to either side of the neutral 100: 100 / 4 = 25 and 100 * 4 =
 * 400.
 */
const GAMMA = percent('gamma', 'Gamma', [25, 400, 100]);
const CONTRAST = range('contrast', 'Contrast', [-100, 100, 0]);
const BRIGHTNESS = range('brightness', 'Brightness', [-100, 100, 0]);

/**
 * The chroma key's `visibleWhen` compares with the value 'custom', so a new name for it has to be
 * changed there too, or the color field stays hidden.
 */
const KEY_COLOURS = [
  { value: 'green', label: 'Green' },
  { value: 'blue', label: 'Blue' },
  { value: 'custom', label: 'Custom' },
];
const BLEND_MODES = [
  { value: 'alpha', label: 'Alpha mask' },
  { value: 'luminance', label: 'Luminance mask' },
  { value: 'multiply', label: 'Multiply' },
  { value: 'screen', label: 'Screen' },
  { value: 'add', label: 'Add' },
];
const MASK_FITS = [
  { value: 'stretch', label: 'Stretch' },
  { value: 'fit', label: 'Fit' },
  { value: 'fill', label: 'Fill' },
];
const BLUR_STRENGTHS = [
  { value: 'weak', label: 'Weak' },
  { value: 'medium', label: 'Medium' },
  { value: 'strong', label: 'Strong' },
];

/**
 * The order of the entries, and of the parameters in each, is part of the data. Keys need to be
 * unique only within one entry: `amount` occurs in both the sharpening and the LUT, with different
 * defaults.
 */
export const FILTER_CATALOGUE: readonly FilterCatalogEntry[] = [
  {
    kind: 'chromaKey',
    label: 'Chroma Key',
    description: 'Replace a background color with transparency.',
    params: [
      { key: 'keyColor', label: 'Key Color', type: 'select', options: KEY_COLOURS, default: 'green' },
      { key: 'customColor', label: 'Custom color', type: 'color', default: '#00b140' },
      percent('similarity', 'Similarity', [1, 100, 40], 'How far from the key color still counts as background.'),
      percent('smoothness', 'Smoothness', [0, 100, 8], 'The width of the soft edge between kept and removed.'),
      percent(
        'spillReduction',
        'Spill Reduction',
        [0, 100, 30],
        'Pulls the key color out of what is kept - the green rim on hair and shoulders.',
      ),
      OPACITY,
      CONTRAST,
      BRIGHTNESS,
      GAMMA,
    ],
    visibleWhen: { customColor: { key: 'keyColor', equals: 'custom' } },
  },
  {
    kind: 'colorCorrection',
    label: 'Color Correction',
    description: 'Gamma, contrast, brightness, saturation and hue.',
    params: [
      GAMMA,
      CONTRAST,
      BRIGHTNESS,
      range('saturation', 'Saturation', [-100, 100, 0]),
      range('hue', 'Hue', [-180, 180, 0], { unit: '°' }),
      OPACITY,
    ],
  },
  {
    kind: 'sharpen',
    label: 'Sharpen',
    description: 'Local contrast at the edges, for a soft lens or a rescaled source.',
    params: [percent('amount', 'Sharpness', [0, 100, 25])],
  },
  {
    kind: 'lut',
    label: 'Apply LUT',
    description: 'A color lookup table from a .cube or .png file.',
    params: [
      { key: 'lut', label: 'LUT file', type: 'asset', accept: 'lut', default: '' },
      percent('amount', 'Amount', [0, 100, 100]),
    ],
  },
  {
    kind: 'imageMask',
    label: 'Image Mask / Blend',
    description: 'Shape the source with an image, or blend one into it.',
    params: [
      { key: 'image', label: 'Mask image', type: 'asset', accept: 'image', default: '' },
      { key: 'blendMode', label: 'Blend mode', type: 'select', options: BLEND_MODES, default: 'alpha' },
      { key: 'fit', label: 'Fit', type: 'select', options: MASK_FITS, default: 'stretch' },
      OPACITY,
      { key: 'invert', label: 'Invert mask', type: 'toggle', default: false },
    ],
  },
  {
    kind: 'backgroundBlur',
    label: 'Background blur',
    description: 'Finds the person and blurs everything behind them.',
    params: [
      {
        key: 'strength',
        label: 'Strength',
        type: 'select',
        options: BLUR_STRENGTHS,
        default: 'medium',
        help: 'Weak softens the room; strong leaves nothing in it readable.',
      },
    ],
  },
];

/**
 * Takes any string, so a kind that the catalogue does not know gives undefined instead of an
 * error, and the helpers below build on that.
 */
export const filterCatalogEntry = (kind: string): FilterCatalogEntry | undefined =>
  FILTER_CATALOGUE.find((entry) => entry.kind === kind);

export const filterLabel = (kind: string): string => filterCatalogEntry(kind)?.label ?? 'Filter';

/**
 * Builds a new object at each call, so a caller can change its copy without touching the
 * catalogue. Sharpen gives { amount: 25 }, and an unknown kind gives {}. Hidden parameters are
 * included: a chroma key starts with its `customColor` although green is chosen.
 */
export const defaultFilterSettings = (kind: string): FilterSettings =>
  Object.fromEntries((filterCatalogEntry(kind)?.params ?? []).map((param) => [param.key, param.default]));

export const isFilterParamVisible = (
  { visibleWhen }: FilterCatalogEntry,
  { key }: FilterParam,
  settings: FilterSettings,
): boolean => {
  // The condition is looked up under the parameter that it hides, and names the one that decides.
  // With `keyColor` at 'green', `customColor` is hidden; at 'custom' it shows. A parameter without
  // a condition is visible. `String` lets a toggle or a number be compared with the text in
  // `equals`, and turns a missing setting into 'undefined', which does not match 'custom'.
  const condition = visibleWhen?.[key];
  return !condition || String(settings[condition.key]) === condition.equals;
};
