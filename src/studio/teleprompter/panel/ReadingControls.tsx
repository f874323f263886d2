/*
 * Builds the row of controls below the script, each one a button that shows its current value. The
 * controls share no state of their own: they read the teleprompter's store and write back through
 * `setSettings`, `setPlaying` or `restart`, and the store's new value then changes what the button
 * shows. Speed and text size open a slider, color opens a palette, and direction and mirror change
 * with each press.
 */
import { ALargeSmall, ArrowLeftRight, FlipHorizontal2, Gauge, Palette, Pause, Play, RotateCcw } from 'lucide-react';
import type { ComponentProps } from 'react';
import { Icon, type IconDrawing, Slider, usePopover } from '../../../ui';
import { useStore } from '../../runtime';
import { activeScriptOf, useTeleprompter } from '../createTeleprompter';
import { resolveDirection } from '../lines';
import { LIMITS, THEMES, themeOf } from '../settings';

/**
 * The other button attributes are spread after the defaults, so a caller can replace the tip or
 * the spoken label. A speed of 40 is announced as “Speed: 40”, but the play button passes its own
 * “Start scrolling” instead of “Play: Space”.
 */
type PodProps = ComponentProps<'button'> & { icon: IconDrawing; label: string; value: string | number };

/** A control with its value. */
const TeleprompterPod = ({ icon, label, value, ...rest }: PodProps) => (
  <button type="button" className="pod" aria-label={`${label}: ${value}`} data-tip={label} {...rest}>
    <Icon of={icon} />
    <span className="legend cut">{label}</span> <span className="pod__value cut">{value}</span>
  </button>
);

/**
 * `setting` is both the key that is read from the settings and the key into `LIMITS`, so another
 * slider needs an entry with that name in both.
 */
type SliderPodProps = {
  icon: IconDrawing;
  label: string;
  setting: 'speed' | 'fontSize';
  step: number;
  sliderLabel: string;
  note: string;
};

const SliderPod = ({ icon, label, setting, step, sliderLabel, note }: SliderPodProps) => {
  const { state, setSettings } = useTeleprompter();
  const value = useStore(state, ({ settings }) => settings[setting]);
  const { min, max } = LIMITS[setting];
  // Serves both `onSlide` and `onChange`, so the setting already follows the thumb during a drag
  // and the final value takes the same path. Only the one key is passed, for example `{ speed: 12
  // }`.
  const set = (next: number) => setSettings({ [setting]: next });
  const { buttonProps, popover } = usePopover(label, () => (
    <>
      <Slider
        label={sliderLabel}
        min={min}
        max={max}
        step={step}
        value={value}
        hasReadout
        onSlide={set}
        onChange={set}
      />
      <p className="note">{note}</p>
    </>
  ));
  return (
    <>
      <TeleprompterPod icon={icon} label={label} value={value} {...buttonProps} />
      {popover}
    </>
  );
};

/**
 * Each choice is painted in the text and background color of its own theme, so it is also a
 * sample. The radio inputs share one name, which makes them a single group for the arrow keys, and
 * `checked` comes from the store.
 */
const ColorPod = () => {
  const { state, setSettings } = useTeleprompter();
  const chosen = useStore(state, ({ settings }) => settings.theme);
  const { buttonProps, popover } = usePopover('Color', () => (
    <div className="palettes" role="radiogroup" aria-label="Reading palette">
      {THEMES.map(({ id, name, text: color, background }) => (
        <label key={id} style={{ color, background }}>
          <input
            type="radio"
            name="reading-palette"
            className="hidden-text"
            checked={id === chosen}
            onChange={() => setSettings({ theme: id })}
          />
          {name}
        </label>
      ))}
    </div>
  ));
  return (
    <>
      <TeleprompterPod icon={Palette} label="Color" value={themeOf(chosen).name} {...buttonProps} />
      {popover}
    </>
  );
};

/**
 * What the button shows for each setting. “Left” and “Right” name the side where reading starts.
 */
const DIRECTIONS = { auto: 'Auto', ltr: 'Left', rtl: 'Right' };
/**
 * Each press moves one step: from `auto` to `ltr`, then to `rtl`, and the third press is back at
 * `auto`. `as const` keeps the values as literal types, so that they fit the setting.
 */
const NEXT_DIRECTION = { auto: 'ltr', ltr: 'rtl', rtl: 'auto' } as const;

const DirectionPod = () => {
  const { state, setSettings } = useTeleprompter();
  const direction = useStore(state, ({ settings }) => settings.direction);
  // Always resolved as `auto`, whatever is set, because the tip tells what automatic detection has
  // found. The first letter decides: “12 שלום” gives `rtl`, since digits are skipped. A text
  // without letters counts as left to right.
  const detected = useStore(state, (now) => resolveDirection('auto', activeScriptOf(now)?.text ?? ''));
  return (
    <TeleprompterPod
      icon={ArrowLeftRight}
      label="Direction"
      value={DIRECTIONS[direction]}
      data-tip={
        direction === 'auto'
          ? `Following the script: ${detected === 'rtl' ? 'right to left' : 'left to right'}`
          : 'Reading direction of the script'
      }
      onClick={() => setSettings({ direction: NEXT_DIRECTION[direction] })}
    />
  );
};

/**
 * A toggle: `aria-pressed` tells assistive technology the state that “On” and “Off” show to the
 * eye.
 */
const MirrorPod = () => {
  const { state, setSettings } = useTeleprompter();
  const isOn = useStore(state, ({ settings }) => settings.mirror);
  return (
    <TeleprompterPod
      icon={FlipHorizontal2}
      label="Mirror"
      value={isOn ? 'On' : 'Off'}
      data-tip="Mirror the text for a beam-splitter prompter"
      aria-pressed={isOn}
      onClick={() => setSettings({ mirror: !isOn })}
    />
  );
};

/** The reading controls, for the panel and the presenter screen. */
export const ReadingControls = ({ isEditing }: { isEditing: boolean }) => {
  const { state, setPlaying, restart } = useTeleprompter();
  const isPlaying = useStore(state, (now) => now.isPlaying);
  /** The editor hides the text here, but not from the speaker. */
  const isHidden = useStore(state, (now) => isEditing && !now.isPresented);
  // Play needs a selected script, even when the text is visible. Restart depends only on
  // `isHidden`.
  const hasScript = useStore(state, (now) => now.activeScriptId !== null);
  // Only shown here, in the note of the text size, with one decimal: 1 appears as “1.0”. None of
  // these controls changes it.
  const lineHeight = useStore(state, ({ settings }) => settings.lineHeight);
  return (
    <footer className="prompter__controls">
      <TeleprompterPod
        icon={isPlaying ? Pause : Play}
        label={isPlaying ? 'Pause' : 'Play'}
        value="Space"
        aria-label={isPlaying ? 'Pause scrolling' : 'Start scrolling'}
        data-tip={isPlaying ? 'Pause (Space)' : 'Scroll (Space)'}
        data-lit={isPlaying || undefined}
        disabled={isHidden || !hasScript}
        onClick={() => setPlaying(!isPlaying)}
      />
      <TeleprompterPod icon={RotateCcw} label="Restart" value="Home" disabled={isHidden} onClick={restart} />
      <SliderPod
        icon={Gauge}
        label="Speed"
        setting="speed"
        step={1}
        sliderLabel="Scrolling speed"
        note="Up and Down arrows adjust this while reading."
      />
      <SliderPod
        icon={ALargeSmall}
        label="Text size"
        setting="fontSize"
        step={2}
        sliderLabel="Text size"
        note={`Line spacing ${lineHeight.toFixed(1)}`}
      />
      <ColorPod />
      <DirectionPod />
      <MirrorPod />
    </footer>
  );
};
