/*
 * The operator's controls for how and when Preview reaches Vero, and for the shape of the canvas.
 * Each control reads its value from the studio state and writes through the actions of the program
 * or the canvas, so none keeps a copy of its own. Some disappear while the operator is in
 * another's show; the orientation stays visible and is locked with a reason. The hooks run before
 * each early return, since React needs the same hooks in every render.
 */
import './program.css';
import { Button, NumberField, Segments, Slider, Switch, usePopover } from '../../ui';
import { isBroadcasting, isContributing, isInAnothersShow, type StudioState, useStudio } from '../runtime';
import { useCanvas } from '../scenes';
import { useProgram } from './createProgram';

const TRANSITIONS = [
  { value: 'cut', label: 'Cut' },
  { value: 'fade', label: 'Fade' },
] as const;

const SCREEN_MODES = [
  {
    value: 'single',
    label: '1 Screen',
    hint: 'One canvas, always on Vero. Preview goes to Vero as soon as you switch, and so does every later change.',
  },
  { value: 'studio', label: '2 Screens', hint: 'Show Preview and Vero together; use TAKE to update Vero' },
] as const;

/**
 * The slider ends here, but the number field accepts up to 30,000 ms. A typed 15,000 leaves the
 * slider at its end while the field still shows the full value.
 */
const LONGEST_SLID_MS = 10_000;

/**
 * False on one screen, where there is no separate Preview to take, and false in another's show.
 */
const takesByHand = (state: StudioState): boolean => state.studioScreenMode === 'studio' && !isInAnothersShow(state);

/** In a narrow window, a key shows the duration and opens its field. */
const FadeDuration = ({ isCut }: { isCut: boolean }) => {
  // The state holds seconds and the controls show whole milliseconds, so the product is rounded to
  // drop floating-point remainders. The key shortens it again: 1500 reads "1.5 s", 2000 reads "2
  // s" and 12,400 reads "12 s".
  const ms = useStudio((state) => Math.round(state.fadeSeconds * 1000));
  const { setFadeSeconds } = useProgram().actions;
  const setMs = (next: number) => setFadeSeconds(next / 1000);
  const field = (
    <NumberField
      label="Fade duration in milliseconds"
      hideLabel
      isQuiet
      value={ms}
      min={100}
      max={30_000}
      step={10}
      unit="ms"
      onChange={setMs}
    />
  );
  // The popover shows the same field as the wide layout, so both edit one value with the same
  // limits.
  const { buttonProps, popover } = usePopover('Fade duration', () => field, 'transition-popover');
  // The key has room for two digits.
  const seconds = `${Number((ms / 1000).toFixed(ms < 9950 ? 1 : 0))} s`;
  return (
    <>
      <Slider
        label="Duration"
        className="transition__slider"
        value={Math.min(ms, LONGEST_SLID_MS)}
        min={100}
        max={LONGEST_SLID_MS}
        step={50}
        isDisabled={isCut}
        format={(value) => `${value} ms`}
        onSlide={setMs}
        onChange={setMs}
      />
      <span className="transition__length">{isCut ? <span className="legend">Instant</span> : field}</span>
      <Button
        {...buttonProps}
        kind="quiet"
        size="l"
        className="transition__key"
        aria-label={`Fade duration: ${seconds}`}
        disabled={isCut}
      >
        {seconds}
      </Button>
      {popover}
    </>
  );
};

/** TAKE and Vero Mode share one transition. Every session starts with the fade. */
export const TransitionControls = () => {
  // Vero Mode does not hide these controls, so a take by hand stays possible while it is on.
  const isShown = useStudio(takesByHand);
  // Automatic takes read this same field, so choosing Cut here also makes Vero Mode cut.
  const transition = useStudio((state) => state.veroSyncTransition);
  const { setVeroSyncTransition, takeProgram } = useProgram().actions;
  if (!isShown) return null;
  return (
    <div className="transition" role="toolbar" aria-label="Vero transition controls">
      <Segments label="Transition" options={TRANSITIONS} value={transition} onChange={setVeroSyncTransition} />
      <FadeDuration isCut={transition === 'cut'} />
      <Button kind="main" size="l" className="take" data-press-once onClick={() => takeProgram(transition, true)}>
        Take
      </Button>
    </div>
  );
};

export const ScreenModeControl = () => {
  const mode = useStudio((state) => state.studioScreenMode);
  // This asks only about another's show and not takesByHand, which is false on one screen: the
  // control would then vanish with no way back to two screens.
  const isHidden = useStudio(isInAnothersShow);
  const { setStudioScreenMode } = useProgram().actions;
  if (isHidden) return null;
  return (
    <Segments
      label="Vero and Studio screen mode"
      options={SCREEN_MODES}
      value={mode}
      onChange={setStudioScreenMode}
      isChosenByPress
    />
  );
};

/**
 * Gives the reason why the orientation is fixed, or undefined when it may change. The first match
 * wins: someone who broadcasts and records at once is told about the broadcast. patchedWorkspace
 * holds the orientation for a broadcast or a recording too, so a preset cannot get round this
 * lock.
 */
const orientationLock = (state: StudioState): string | undefined => {
  if (isBroadcasting(state)) return 'End the current broadcast before changing its orientation';
  if (isContributing(state)) return 'Leave the production before changing the orientation';
  return state.isRecordingLocal ? 'Stop the recording before changing its orientation' : undefined;
};

export const OrientationControl = () => {
  const orientation = useStudio((state) => state.quality.orientation);
  const lock = useStudio(orientationLock);
  const { updateQuality } = useCanvas().actions;
  // Both options get the same lock, and the reason for it replaces the usual hint.
  const shared = { hint: lock ?? 'Change the canvas and output orientation', isDisabled: !!lock };
  return (
    <Segments
      label="Canvas aspect ratio"
      className="bus__choice"
      options={[
        { value: 'landscape', label: '16:9', ...shared },
        { value: 'portrait', label: '9:16', ...shared },
      ]}
      value={orientation}
      onChange={(next) => updateQuality({ orientation: next })}
      isChosenByPress
    />
  );
};

const VERO_MODE_HINT =
  'Preview goes to Vero as soon as you switch this on, and so does every scene and edit after that.';

export const VeroModeControl = () => {
  // Depends on the screen mode and the show but not on veroSync, so the switch stays in reach to
  // turn the mode off again.
  const isShown = useStudio(takesByHand);
  const isOn = useStudio((state) => state.veroSync);
  const { setVeroSync } = useProgram().actions;
  if (!isShown) return null;
  return (
    <>
      <span className="legend bus__note">Audio follows Vero</span>
      {/* biome-ignore lint/a11y/noLabelWithoutControl: the switch is a button inside it. */}
      <label className="vero-mode legend" data-tip={VERO_MODE_HINT}>
        <span>
          Vero Mode <span className="vero-mode__state">{isOn ? 'On' : 'Off'}</span>
        </span>
        <Switch label="Vero Mode" data-tip={VERO_MODE_HINT} isOn={isOn} onChange={setVeroSync} />
      </label>
    </>
  );
};
