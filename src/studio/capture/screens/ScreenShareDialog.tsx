/*
 * Draws the picker in which the operator chooses what to share, with its layout and sound. The
 * host reads the picker's state from the store and mounts the dialog only while the picker is
 * open, so the chosen tile and view begin anew at each opening. Pressing a tile only marks it. The
 * start button or a double click hands over the layout first and the source id last, and the host
 * then requests the capture and blocks the controls for a while.
 */
import './screens.css';
import { AppWindow, Monitor, MonitorOff } from 'lucide-react';
import { type ComponentProps, useId, useState } from 'react';
import type { PickerSource } from '../../../../bridge/devices/desktop';
import { Button, Checkbox, EmptyState, Icon, Segments, SourceDialogShell, useForAWhile } from '../../../ui';
import { useStudio } from '../../runtime';
import { useCapture } from '../createCapture';

/**
 * Stands in for a stored layout that is not in `LAYOUTS`, and is the mode stored at a start with
 * `views`.
 */
const USUAL_LAYOUT = 'focusContent';
const LAYOUTS = [
  { value: USUAL_LAYOUT, label: 'Full' },
  { value: 'presenterCorner', label: 'Picture in picture' },
  { value: 'splitStage', label: 'Side by side' },
  { value: 'backdropScene', label: 'Presenter' },
];
/**
 * Given to `useForAWhile` for the flag that disables the tiles, the sound, the layouts and the
 * start button.
 */
const STARTING_MS = 2500;
const NO_DISPLAYS =
  'This computer runs a Wayland session, in which Studio can share only the windows of X11 programs. To share displays and all windows, log out and choose an Xorg session at the login screen.';

type TileProps = {
  source: PickerSource;
  isChosen: boolean;
  isGone: boolean;
  isDisabled: boolean;
  onChoose: () => void;
  onStart: () => void;
};

/** Shows an icon until the first picture arrives. A minimized window gives none. */
const SourceLook = ({ source: { type, thumbnail, appIcon } }: { source: PickerSource }) => {
  // The picture wins over the program's icon, and the general symbol is left for a source with
  // neither. The `alt` texts are empty because the tile shows the name as text.
  if (thumbnail) return <img className="screen-tile__thumbnail" src={thumbnail} alt="" draggable={false} />;
  if (appIcon) return <img src={appIcon} width={40} alt="" draggable={false} />;
  return <Icon of={type === 'screen' ? Monitor : AppWindow} size="xl" />;
};

/**
 * Being minimized is tested before the type, since the same flag disables the tile and the
 * operator has to learn why.
 */
const detailOf = ({ type, isHidden }: PickerSource): string => {
  if (isHidden) return 'Minimized. Open it first.';
  return type === 'screen' ? 'Full display' : 'Application window, without its menus and dialogs';
};

/**
 * A disabled button reports neither a click nor a double click, so `onStart` cannot be reached for
 * a source that is gone or minimized, or while a share is starting.
 */
const SourceTile = ({ source, isChosen, isGone, isDisabled, onChoose, onStart }: TileProps) => (
  <button
    type="button"
    className="tile screen-tile"
    aria-pressed={isChosen}
    disabled={isDisabled || isGone || source.isHidden}
    onClick={onChoose}
    onDoubleClick={onStart}
  >
    <span className="screen-tile__picture">
      <SourceLook source={source} />
    </span>
    <span className="row__name" dir="auto" title={source.name}>
      {source.name}
    </span>
    <span className="row__more">{isGone ? 'No longer available' : detailOf(source)}</span>
  </button>
);

/**
 * Lets the fixed layouts and the views of a webinar feed the same `Segments`.
 */
type Looks = Pick<ComponentProps<typeof Segments>, 'options' | 'value' | 'onChange'>;
/** Layouts for a share when the system arranges the canvas, as in a webinar. */
export type ShareViews = Omit<Looks, 'onChange'> & {
  /** Called when the share starts, since the canvas may be on air. `view` is undefined if the operator chose none. */
  onStart: (view: string | undefined) => void;
};

type ScreenShareDialogProps = {
  views?: ShareViews;
  sources: readonly PickerSource[];
  /** True in a Wayland session, which offers no displays. */
  isWithoutDisplays?: boolean;
  layout: string;
  hasSound: boolean;
  isStarting: boolean;
  /**
   * Each call carries only the option that changes, so the sound and the mode do not overwrite
   * each other.
   */
  onOptions: (options: { mode?: string; sound?: boolean }) => void;
  onStart: (sourceId: string) => void;
  onClose: () => void;
};

export const ScreenShareDialog = (props: ScreenShareDialogProps) => {
  const { sources, isWithoutDisplays, views, hasSound, isStarting, onOptions, onStart, onClose } = props;
  const sourcesTitle = useId();
  // Keeps the whole source and its place, not just the id: once the window has closed, `sources`
  // no longer holds what is needed to draw its tile. Undefined until the operator presses a tile.
  const [choice, setChoice] = useState<{ source: PickerSource; place: number }>();
  // If the chosen window closes, its tile stays. Otherwise the next press would share the first tile, a whole display.
  const isGone = choice !== undefined && !sources.some(({ id }) => id === choice.source.id);
  // `toSpliced` copies, so the list from the store is not changed. If the source at place 2 of
  // four closes, three remain and it is put back at place 2, so the other tiles do not shift under
  // the pointer. A place beyond the end of a shorter list puts the tile last.
  const tiles = isGone ? sources.toSpliced(choice.place, 0, choice.source) : sources;
  // Only a display is chosen in advance: the frontmost window is Studio itself.
  const chosen = tiles.find(({ id, type }) => (choice ? id === choice.source.id : type === 'screen'));
  // An unknown stored value would leave `Segments` with no option selected.
  const layout = LAYOUTS.some(({ value }) => value === props.layout) ? props.layout : USUAL_LAYOUT;
  // Stays undefined until the operator picks a view, although `views.value` is shown as selected.
  // That is how `views.onStart` can tell a choice from a default.
  const [view, setView] = useState<string>();
  // With `views`, a pick stays in this dialog until the start, as the canvas may be on air.
  // Without them it is passed on at once as a preference.
  const looks: Looks = views
    ? { options: views.options, value: view ?? views.value, onChange: setView }
    : { options: LAYOUTS, value: layout, onChange: (mode: string) => onOptions({ mode }) };
  // Takes the id as an argument, so a double click starts its own tile without waiting for
  // `choice` to be rendered. View and mode are handed over before `onStart`, which sets off the
  // capture. With `views` the mode becomes `focusContent` whichever view was picked.
  const start = (sourceId: string) => {
    views?.onStart(view);
    onOptions({ mode: views ? USUAL_LAYOUT : layout });
    onStart(sourceId);
  };

  return (
    <SourceDialogShell
      title="Share your screen"
      description="Choose a source and a layout, and whether viewers hear this computer."
      isWide
      bodyClassName="screen-picker"
      onClose={onClose}
      foot={
        <>
          <Checkbox
            label="Share computer sound when available"
            isChecked={hasSound}
            isDisabled={isStarting}
            onChange={(sound) => onOptions({ sound })}
          />
          <span className="grow" />
          <Button
            kind="main"
            disabled={isStarting || !chosen || isGone || chosen.isHidden}
            onClick={() => chosen && start(chosen.id)}
          >
            {isStarting ? 'Starting…' : 'Start sharing'}
          </Button>
        </>
      }
    >
      {isWithoutDisplays && <p className="note">{NO_DISPLAYS}</p>}
      <span id={sourcesTitle}>Source</span>
      {tiles.length > 0 ? (
        <fieldset className="screen-picker__sources scroll" aria-labelledby={sourcesTitle}>
          {tiles.map((source, place) => (
            <SourceTile
              key={source.id}
              source={source}
              isChosen={source === chosen}
              isGone={isGone && source === chosen}
              isDisabled={isStarting}
              onChoose={() => setChoice({ source, place })}
              onStart={() => start(source.id)}
            />
          ))}
        </fieldset>
      ) : (
        <EmptyState
          icon={MonitorOff}
          title="No shareable sources found"
          text="Open the display or application window, then try again."
        />
      )}
      <span className="screen-picker__layout">
        Layout {!views && <span className="note">Kept as a preference. You arrange the share on the canvas.</span>}
      </span>
      <Segments
        label="Layout"
        {...looks}
        options={looks.options.map((option) => ({ ...option, isDisabled: isStarting || option.isDisabled }))}
      />
    </SourceDialogShell>
  );
};

/** Always mounted. It draws the dialog while the picker is open. */
export const ScreenPickerHost = ({ views }: { views?: ShareViews }) => {
  const isOpen = useStudio((state) => state.screenPickerOpen);
  const sources = useStudio((state) => state.screenSources);
  // Without a pending kind this is an ordinary screen share. For `gameCapture` the host lists
  // windows only.
  const kind = useStudio((state) => state.pendingCaptureKind) ?? 'screenShare';
  const layout = useStudio((state) => state.screenShareMode);
  const hasSound = useStudio((state) => state.screenShareSound);
  const { closeScreenPicker, selectScreenSource, updateScreenShareOptions } = useCapture().actions;
  // Held here and not in the dialog, so that closing the picker does not discard it.
  const [isStarting, setIsStarting] = useForAWhile(STARTING_MS);

  // Must stay below the hooks, which React needs in the same order at each render.
  if (!isOpen) return null;
  // Displays are looked for in the unfiltered list. In the filtered list of a game capture there
  // are none, and the Wayland note would appear on any system.
  return (
    <ScreenShareDialog
      sources={kind === 'gameCapture' ? sources.filter(({ type }) => type === 'window') : sources}
      isWithoutDisplays={!sources.some(({ type }) => type === 'screen')}
      layout={layout}
      views={views}
      hasSound={hasSound}
      isStarting={isStarting}
      onOptions={updateScreenShareOptions}
      onStart={(sourceId) => {
        // Set before the request, which is not awaited, so that a second press finds the button
        // disabled.
        setIsStarting(true);
        void selectScreenSource(sourceId, kind);
      }}
      onClose={closeScreenPicker}
    />
  );
};
