/*
 * Builds the style controls of a text from two tables, one for sliders and one for colors, plus
 * fields for font, weight, alignment and direction. Each control reads its value from the shared
 * `style` and reports only the field it changes, so the receiver has to merge the change. Nothing
 * but the list of font families is kept in state here.
 */
import { useEffect, useState } from 'react';
import { ColourField, Segments, Select, Slider } from '../../../ui';
import {
  isBoldWeight,
  MIN_TEXT_LINE_HEIGHT,
  TEXT_FONT_WEIGHTS,
  type TextStyle,
  toggledBoldWeight,
} from '../../composition';
import { colorInputValue } from './colorInputValue';
import { FontPicker } from './FontPicker';
import { FALLBACK_FONT_FAMILIES, loadLocalFontFamilies } from './fontFamilies';

export type StyleEditing = {
  style: TextStyle;
  /**
   * Carries only the changed fields, such as `{ italic: true }`.
   */
  onStyle: (change: Partial<TextStyle>) => void;
  /** Called with each value while a slider is dragged; `onStyle` follows at the end. */
  onSlide: (change: Partial<TextStyle>) => void;
};

const pixels = (value: number) => `${value}px`;
/**
 * Turns 0.256 into "26%". `StyleSlider` also compares against this very function to recognize
 * fractions.
 */
const percent = (value: number) => `${Math.round(value * 100)}%`;

/** Useful ranges for dragging. A project may hold other values, which stay until their slider is moved. */
const SLIDERS = {
  fontSize: { label: 'Size', min: 8, max: 400, step: 1, format: pixels },
  lineHeight: {
    label: 'Line height',
    min: MIN_TEXT_LINE_HEIGHT,
    max: 3,
    step: 0.05,
    // Two decimals suit the step of 0.05: 1.2 reads "1.20".
    format: (n: number) => n.toFixed(2),
  },
  letterSpacing: { label: 'Letter spacing', min: -10, max: 40, step: 0.5, format: pixels },
  opacity: { label: 'Opacity', min: 0, max: 1, step: 0.01, format: percent },
  backgroundOpacity: { label: 'Opacity', min: 0, max: 1, step: 0.01, format: percent },
  backgroundPadding: { label: 'Padding', min: 0, max: 120, step: 1, format: pixels },
  outlineWidth: { label: 'Outline', min: 0, max: 24, step: 0.5, format: pixels },
  shadowBlur: { label: 'Blur', min: 0, max: 64, step: 1, format: pixels },
  shadowOffsetX: { label: 'Offset X', min: -40, max: 40, step: 1, format: pixels },
  shadowOffsetY: { label: 'Offset Y', min: -40, max: 40, step: 1, format: pixels },
};

/**
 * `field` names both the row in `SLIDERS` and the key in the style, so the two must match.
 * Dragging reports to `onSlide` and the final value to `onStyle`. For percent sliders a typed 50
 * becomes 0.5; a slider with another formatter function would not get this conversion, even if it
 * printed percent.
 */
const StyleSlider = ({ field, style, onStyle, onSlide }: StyleEditing & { field: keyof typeof SLIDERS }) => {
  const slider = SLIDERS[field];
  return (
    <div className="field">
      <span className="field__label" aria-hidden>
        {slider.label} · {slider.format(style[field])}
      </span>
      <Slider
        {...slider}
        value={style[field]}
        parse={slider.format === percent ? (typed) => typed / 100 : undefined}
        onSlide={(value) => onSlide({ [field]: value })}
        onChange={(value) => onStyle({ [field]: value })}
      />
    </div>
  );
};

/**
 * `fallback` is what the field displays when the stored color has no #rrggbb form. It is not
 * written to the style.
 */
const COLORS = {
  color: { label: 'Color', fallback: '#ffffff' },
  backgroundColor: { label: 'Color', fallback: '#000000' },
  outlineColor: { label: 'Outline color', fallback: '#000000' },
  shadowColor: { label: 'Shadow color', fallback: '#000000' },
};

/**
 * A stored `#f0a` shows as `#ff00aa`, while `rgb(1, 2, 3)` shows the fallback. The stored form
 * stays as it is until a color is picked.
 */
const StyleColor = ({ field, style, onStyle }: StyleEditing & { field: keyof typeof COLORS }) => {
  const { label, fallback } = COLORS[field];
  return (
    <div className="field">
      <span className="field__label" aria-hidden>
        {label}
      </span>
      <ColourField
        label={label}
        value={colorInputValue(style[field], fallback)}
        onChange={(color) => onStyle({ [field]: color })}
      />
    </div>
  );
};

const Font = ({ style, onStyle }: StyleEditing) => {
  // Undefined means that the fonts are still being read. Until then the picker offers the fallback
  // families and says that it is loading.
  const [families, setFamilies] = useState<readonly string[]>();
  useEffect(() => {
    // No rejection handler is needed, because a refused query already resolves to the fallback
    // list. The reading is shared, so opening the dialog again does not repeat it.
    loadLocalFontFamilies().then(setFamilies);
  }, []);
  return (
    <FontPicker
      families={families ?? FALLBACK_FONT_FAMILIES}
      isLoading={!families}
      value={style.fontFamily}
      onChange={(fontFamily) => onStyle({ fontFamily })}
    />
  );
};

/**
 * The options hold strings, so `Weight` converts the number to text for comparing and back with
 * `Number` on a change.
 */
const WEIGHTS = TEXT_FONT_WEIGHTS.map((weight) => ({ value: String(weight), label: String(weight) }));

const Weight = ({ style, onStyle }: StyleEditing) => {
  const value = String(style.fontWeight);
  // A weight that is not listed gets an entry, or the list would show the first one instead.
  const isListed = WEIGHTS.some((weight) => weight.value === value);
  // The extra entry is disabled and has no label: it keeps an unlisted weight selected, but cannot
  // be chosen again after another one is picked.
  return (
    <Select
      label="Weight"
      options={isListed ? WEIGHTS : [{ value, label: '', isDisabled: true }, ...WEIGHTS]}
      value={value}
      onChange={(weight) => onStyle({ fontWeight: Number(weight) })}
    />
  );
};

/**
 * `as const` keeps the values literal, so that the chosen one fits the type of `align`.
 */
const ALIGNMENTS = [
  { value: 'left', label: 'Left' },
  { value: 'center', label: 'Center' },
  { value: 'right', label: 'Right' },
] as const;

/**
 * `auto` is stored as such, and the direction is worked out from the words where it is needed.
 */
const DIRECTIONS = [
  { value: 'auto', label: 'Auto', hint: 'Read the direction from the text' },
  { value: 'ltr', label: 'LTR', hint: 'Left to right' },
  { value: 'rtl', label: 'RTL', hint: 'Right to left' },
] as const;

/**
 * Bold is not a flag of its own: the button reads and writes `fontWeight`, so pressing it also
 * changes the Weight list. Italic is a plain boolean.
 */
const Switches = ({ style, onStyle }: StyleEditing) => (
  <div className="text-dialog__switches">
    <div className="field">
      <span className="field__label">Alignment</span>
      <Segments
        label="Text alignment"
        options={ALIGNMENTS}
        value={style.align}
        onChange={(align) => onStyle({ align })}
      />
    </div>
    <div className="field">
      <span className="field__label">Direction</span>
      <Segments
        label="Text direction"
        options={DIRECTIONS}
        value={style.direction}
        onChange={(direction) => onStyle({ direction })}
      />
    </div>
    <div className="field">
      <span className="field__label">Style</span>
      <fieldset className="seg" aria-label="Font style">
        <button
          type="button"
          aria-pressed={isBoldWeight(style.fontWeight)}
          onClick={() => onStyle({ fontWeight: toggledBoldWeight(style.fontWeight) })}
        >
          Bold
        </button>
        <button type="button" aria-pressed={style.italic} onClick={() => onStyle({ italic: !style.italic })}>
          Italic
        </button>
      </fieldset>
    </div>
  </div>
);

/**
 * The same `editing` goes to each control. Labels such as "Opacity" occur twice, once for the text
 * and once for its plate; the `field` tells them apart.
 */
export const TextStyleFields = (editing: StyleEditing) => (
  <>
    <Font {...editing} />
    <div className="text-dialog__row">
      <Weight {...editing} />
      <StyleSlider field="fontSize" {...editing} />
      <StyleColor field="color" {...editing} />
    </div>
    <Switches {...editing} />
    <div className="text-dialog__row">
      <StyleSlider field="lineHeight" {...editing} />
      <StyleSlider field="letterSpacing" {...editing} />
      <StyleSlider field="opacity" {...editing} />
    </div>
    <fieldset className="text-dialog__row">
      <legend>Plate</legend>
      <StyleColor field="backgroundColor" {...editing} />
      <StyleSlider field="backgroundOpacity" {...editing} />
      <StyleSlider field="backgroundPadding" {...editing} />
    </fieldset>
    <fieldset className="text-dialog__row">
      <legend>Outline and shadow</legend>
      <StyleColor field="outlineColor" {...editing} />
      <StyleSlider field="outlineWidth" {...editing} />
      <StyleColor field="shadowColor" {...editing} />
      <StyleSlider field="shadowBlur" {...editing} />
      <StyleSlider field="shadowOffsetX" {...editing} />
      <StyleSlider field="shadowOffsetY" {...editing} />
    </fieldset>
  </>
);
