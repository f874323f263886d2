/*
 * Dialog that picks a surface and a place for it, asks the windows service to open it and reports
 * the outcome. The choice lives in local state and starts afresh each time the dialog mounts. A
 * place counts only once a display is chosen, so changing the surface or losing the display puts
 * it back to `WHERE_IT_WAS`. The message is shared with `OpenWindows`, where both the opening and
 * the row actions report.
 */
import '../windows.css';
import { useEffect, useState } from 'react';
import type { StudioDisplay, WindowPlacement } from '../../../../../bridge/app/studioWindows';
import { readStudioCapabilities } from '../../../../config/studioCapabilities';
import { Button, Checkbox, Dialog, Segments, Select, Tile } from '../../../../ui';
import { useStore } from '../../../runtime';
import { windowOf, windowRows } from '../../frame/surfaceTable';
import type { DetachableSurface } from '../../layout/surfaces';
import { useStudioWindows } from '../studioWindows';
import { OpenWindows } from './OpenWindows';

/**
 * Primary wins over built-in when a display is both. A built-in, non-primary display with id 7, no
 * label and a work area of 1920 by 1040 reads "Display 7 · 1920×1040 · Built-in". The size is that
 * of the work area, not of the full bounds.
 */
const displayOptionLabel = ({ id, label, workArea, primary, internal }: StudioDisplay): string => {
  const kind = primary ? 'Primary' : internal ? 'Built-in' : 'External';
  return [label || `Display ${id}`, `${workArea.width}×${workArea.height}`, kind].join(' · ');
};

/** Watches the chosen display, and tells when it is unplugged. */
const useDisplayChoice = (chosenId: string, onLost: () => void) => {
  const displays = useStore(useStudioWindows().registry, (registry) => registry.displays);
  // Having no display chosen never counts as a loss, even when the registry lists no displays.
  const isLost = chosenId !== '' && !displays.some(({ id }) => id === chosenId);
  // biome-ignore lint/correctness/useExhaustiveDependencies: runs once, when the display is unplugged.
  useEffect(() => {
    // `onLost` is a new function on each render, so listing it as a dependency would repeat the
    // call while the display is missing. The caller clears the chosen id, which makes `isLost`
    // false again and lets a later loss be reported.
    if (isLost) onLost();
  }, [isLost]);
  return displays;
};

/**
 * Without a display id, the mode and the on-top flag are not sent at all, so these two values
 * serve as starting points for when a display gets picked.
 */
const WHERE_IT_WAS = { displayId: '', mode: 'windowed', alwaysOnTop: false } as const;
/**
 * `Required` makes every field present, so the controls below always have a value to show.
 */
type Place = Required<Omit<WindowPlacement, 'bounds'>>;
type PlacementProps = {
  place: Place;
  displays: readonly StudioDisplay[];
  choose: (fields: Partial<Place>) => void;
};

/**
 * Holds no state: each control sends just the field it changes, and the parent merges it into the
 * place. Mode and on-top appear only with a chosen display, matching what `open` sends.
 */
const Placement = ({ place: { displayId, mode, alwaysOnTop }, displays, choose }: PlacementProps) => (
  <>
    <Select
      label="Display"
      options={[
        { value: '', label: 'Where it was last' },
        ...displays.map((display) => ({ value: display.id, label: displayOptionLabel(display) })),
      ]}
      value={displayId}
      onChange={(id) => choose({ displayId: id })}
    />
    {displayId && (
      <>
        <div className="field">
          <span className="field__label">Presentation</span>
          <Segments
            label="Presentation"
            options={[
              { value: 'windowed', label: 'Windowed' },
              { value: 'fullscreen', label: 'Fullscreen' },
            ]}
            value={mode}
            onChange={(chosen) => choose({ mode: chosen })}
          />
        </div>
        <Checkbox
          label="Always on top"
          isChecked={alwaysOnTop}
          onChange={(isOnTop) => choose({ alwaysOnTop: isOnTop })}
        />
      </>
    )}
  </>
);

/** Opens Studio windows on any display, and lists those that are open. */
export const StudioWindowsManager = ({ onClose }: { onClose: () => void }) => {
  const studioWindows = useStudioWindows();
  const [surface, setSurface] = useState<DetachableSurface>('program');
  const [place, setPlace] = useState<Place>(WHERE_IT_WAS);
  const [message, setMessage] = useState('');
  const [isOpening, setOpening] = useState(false);
  // Where displays cannot be chosen, the placement controls are left out and the display id is
  // never set. The open button then ignores an empty display list, which would otherwise disable
  // it.
  const choosesPlace = readStudioCapabilities().programMonitorDisplayChoice;

  // Settings picked for one surface do not carry over to the next. Picking the program on a second
  // display in fullscreen and then another tile starts again from the remembered place.
  const choose = (chosen: DetachableSurface) => {
    setSurface(chosen);
    setPlace(WHERE_IT_WAS);
  };
  const displays = useDisplayChoice(place.displayId, () => {
    setPlace(WHERE_IT_WAS);
    setMessage('The selected display was disconnected. Choose another one, or open the window where it was last.');
  });

  // Clears the old message first, so an earlier error does not stand beside a new attempt.
  const open = async () => {
    setOpening(true);
    setMessage('');
    // An empty placement leaves the position to the service, while a chosen display sends its id
    // together with mode and on-top flag.
    const answer = await studioWindows.request(surface, place.displayId ? place : {});
    setOpening(false);
    if (!answer.ok) setMessage(answer.message || 'Studio could not open the selected production window.');
    else setMessage(answer.reused ? 'The existing window was focused.' : 'Production window opened.');
  };

  // The button names the chosen surface by its menu title, so the operator sees what will open
  // without looking back at the tiles.
  return (
    <Dialog
      className="windows-manager"
      title="Monitors & detached panels"
      note="Use every connected display as part of your broadcast desk. They always show the current show."
      closeLabel="Close monitors and windows manager"
      onClose={onClose}
      foot={
        <>
          {choosesPlace && (
            <Placement place={place} displays={displays} choose={(fields) => setPlace({ ...place, ...fields })} />
          )}
          <Button kind="main" isBusy={isOpening} disabled={choosesPlace && displays.length === 0} onClick={open}>
            {isOpening ? 'Opening…' : `Open ${windowOf(surface)?.window.menu.title}`}
          </Button>
        </>
      }
    >
      <section aria-label="Open a production window">
        <h3>Open window</h3>
        <ul className="windows-manager__surfaces">
          {windowRows.map(({ window: { id, menu } }) => (
            <li key={id}>
              <Tile icon={menu.icon} isChosen={id === surface} onClick={() => choose(id)}>
                <span>{menu.title}</span>
                <span className="note">{menu.detail}</span>
              </Tile>
            </li>
          ))}
        </ul>
      </section>
      <OpenWindows message={message} onMessage={setMessage} />
    </Dialog>
  );
};
