import '../windows.css';
import { useEffect, useState } from 'react';
import type { StudioDisplay } from '../../../../../bridge/app/studioWindows';
import { readStudioCapabilities } from '../../../../config/studioCapabilities';
import { Button, Checkbox, Dialog, Segments, Select, Tile } from '../../../../ui';
import { useStore } from '../../../runtime';
import { windowOf, windowRows } from '../../frame/surfaceTable';
import { useStudioWindows } from '../studioWindows';
import { OpenWindows } from './OpenWindows';
import { keptSelection, type WindowSelection } from './windowSelection';

const displayOptionLabel = ({ id, label, workArea, primary, internal }: StudioDisplay): string => {
  const kind = primary ? 'Primary' : internal ? 'Built-in' : 'External';
  return [label || `Display ${id}`, `${workArea.width}×${workArea.height}`, kind].join(' · ');
};

/** Watches the chosen display. If it is unplugged, the primary one is chosen. */
const useDisplayChoice = (chosenId: string, onLost: (now: StudioDisplay | undefined) => void) => {
  const displays = useStore(useStudioWindows().registry, (registry) => registry.displays);
  const isThere = displays.some(({ id }) => id === chosenId);
  const fallback = displays.find(({ primary }) => primary) ?? displays[0];
  // biome-ignore lint/correctness/useExhaustiveDependencies: runs once, when the display is unplugged.
  useEffect(() => {
    if (!isThere) onLost(fallback);
  }, [isThere, fallback?.id]);
  return displays;
};

type PlacementProps = {
  selection: WindowSelection;
  displays: readonly StudioDisplay[];
  choose: (fields: Partial<WindowSelection>) => void;
};

const Placement = ({ selection: { displayId, mode, alwaysOnTop }, displays, choose }: PlacementProps) => (
  <>
    <Select
      label="Display"
      options={displays.map((display) => ({ value: display.id, label: displayOptionLabel(display) }))}
      value={displayId}
      onChange={(id) => choose({ displayId: id })}
    />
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
    <Checkbox label="Always on top" isChecked={alwaysOnTop} onChange={(isOnTop) => choose({ alwaysOnTop: isOnTop })} />
  </>
);

/** Opens Studio windows on any display, and lists those that are open. */
export const StudioWindowsManager = ({ onClose }: { onClose: () => void }) => {
  const studioWindows = useStudioWindows();
  const [selection, setSelection] = useState(() => keptSelection.load(localStorage));
  const [message, setMessage] = useState('');
  const [isOpening, setOpening] = useState(false);
  const { surface, displayId, mode, alwaysOnTop } = selection;
  const choosesPlace = readStudioCapabilities().programMonitorDisplayChoice;

  const choose = (fields: Partial<WindowSelection>) => {
    const next = { ...selection, ...fields };
    setSelection(next);
    keptSelection.save(localStorage, next);
  };
  const displays = useDisplayChoice(displayId, (now) => {
    // Not in full screen: the window would cover the controls on this display.
    choose({ displayId: now?.id ?? '', ...(displayId && { mode: 'windowed' }) });
    if (displayId && now) setMessage(`The selected display disconnected. Studio moved the target to ${now.label}.`);
  });

  const open = async () => {
    setOpening(true);
    setMessage('');
    const answer = await studioWindows.request(surface, { displayId, mode, alwaysOnTop });
    setOpening(false);
    if (!answer.ok) setMessage(answer.message || 'Studio could not open the selected production window.');
    else setMessage(answer.reused ? 'The existing window was focused.' : 'Production window opened.');
  };

  return (
    <Dialog
      className="windows-manager"
      title="Monitors & detached panels"
      note="Use every connected display as part of your broadcast desk. They always show the current show."
      closeLabel="Close monitors and windows manager"
      onClose={onClose}
      foot={
        <>
          {choosesPlace && <Placement selection={selection} displays={displays} choose={choose} />}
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
              <Tile icon={menu.icon} isChosen={id === surface} onClick={() => choose({ surface: id })}>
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
