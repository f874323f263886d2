/*
 * Shows the movable window in which the operator arranges panels and layouts while the dock behind
 * it stays usable. The layout state flows in from the service, and changes made here or in the
 * dock come back the same way, so the map, the name and the footer follow both. The layout found
 * on opening is remembered, to tell whether something changed and to bring it back. Customizing is
 * kept on for as long as the window is shown.
 */
import './manager.css';
import { ChevronDown, ChevronUp } from 'lucide-react';
import { type RefObject, useEffect, useId, useRef, useState } from 'react';
import { Button, classes, DialogHead, IconButton, useEscapeToClose } from '../../../ui';
import type { DockPanels } from '../dock/dockPanels';
import { WorkspaceMiniMap } from '../dock/WorkspaceMiniMap';
import { useWorkspaceLayout, useWorkspaceLayoutState } from '../frame/useWorkspaceLayout';
import { layoutSignature } from '../layout/layoutModel';
import type { PanelId } from '../layout/panels';
import { presetCatalog } from '../layout/presets';
import { usePanelWindows } from '../windows/panelWindows';
import { LayoutPresets } from './LayoutPresets';
import { PanelSwitches } from './PanelSwitches';
import { useManagerPlace } from './useManagerPlace';

/**
 * The element that gets the focus back when the window closes.
 */
type Props = { panels: DockPanels; returnFocusRef: RefObject<HTMLElement | null> };

/** Not modal, so that the operator can arrange the dock behind it. */
export const WorkspaceManagerWindow = ({ panels, returnFocusRef }: Props) => {
  const service = useWorkspaceLayout();
  const { restoreLayout } = usePanelWindows();
  const { layout, activePresetId, userPresets, customizing } = useWorkspaceLayoutState((state) => state);
  // Without a setter, this keeps the values of the first render for as long as the window is
  // mounted. Undo restores both, so the name of the preset returns together with its layout.
  const [opened] = useState({ layout, activePresetId });
  // Travels from the row under the pointer to the map, which highlights that panel.
  const [pointedAt, setPointedAt] = useState<PanelId>();
  // Folding only hides the columns and the footer. They stay mounted, so a layout name that is
  // half typed survives it.
  const [isFolded, setFolded] = useState(false);
  const frame = useRef<HTMLDivElement>(null);
  const place = useManagerPlace(frame, isFolded);
  const titleId = useId();

  const close = () => {
    // The window is closed before customizing ends, because the effect below switches customizing
    // on again whenever it finds it off while this window is mounted.
    service.setManagerOpen(false);
    service.finishCustomize();
    returnFocusRef.current?.focus();
  };
  // Escape closes the window only while the focus is inside it. Pressed in the dock behind, it is
  // left to whatever has the focus there.
  useEscapeToClose(true, close, { isActive: () => frame.current?.contains(document.activeElement) ?? false });
  // Runs once after mounting and moves the focus to the last element of the header. This also puts
  // the focus inside the window, which the Escape check above asks for.
  useEffect(() => frame.current?.querySelector<HTMLElement>('header > :last-child')?.focus(), []);
  // Choosing a preset ends customizing, but it continues while this window is open.
  useEffect(() => {
    // The check keeps this from starting again what is already running, since the effect also runs
    // when customizing turns on.
    if (!customizing) service.beginCustomize();
  }, [service, customizing]);

  // Compares signatures and not objects, so an arrangement that ends up with the signature it had
  // on opening counts as unchanged, and undo is disabled again.
  const isChanged = layoutSignature(opened.layout) !== layoutSignature(layout);
  // Without an active preset, or with one that is no longer in the catalog, the layout is called
  // the operator's own.
  const activeName =
    presetCatalog(userPresets).find(({ preset }) => preset.id === activePresetId)?.preset.name ?? 'Your own layout';
  return (
    <div
      ref={frame}
      className={classes('dialog manager', isFolded && 'manager--folded')}
      role="dialog"
      aria-label="Layout and panels"
      tabIndex={-1}
      style={place.style}
      data-escape-passive
    >
      <DialogHead
        id={titleId}
        title="Layout & panels"
        note={
          isFolded
            ? `${activeName}${isChanged ? ' · changed' : ''}`
            : 'How the Studio is laid out on this screen. Move this window anywhere to see your changes.'
        }
        keys={
          <IconButton
            icon={isFolded ? ChevronDown : ChevronUp}
            size="l"
            label={`${isFolded ? 'Expand' : 'Minimize'} layout and panels`}
            data-tip={isFolded ? 'Expand' : 'Minimize'}
            onClick={() => setFolded(!isFolded)}
          />
        }
        data-tip="Drag to move · double-click to center"
        onPointerDown={place.move}
        onDoubleClick={place.center}
        closeLabel="Close layout and panels"
        onClose={close}
      />
      <div className="manager__columns" hidden={isFolded}>
        <PanelSwitches panels={panels} onPointAt={setPointedAt} />
        <section className="manager__layouts scroll">
          <div className="manager__heading">
            <h3>Your layout now</h3>
            <span className="legend cut">
              {activeName}
              {isChanged && ' · changed'} · saved
            </span>
          </div>
          <div className="manager__now">
            <WorkspaceMiniMap tree={layout.tree} panels={panels} hasLabels highlight={pointedAt} />
            <p className="note">
              <strong>Move a panel:</strong> drag its tab onto another panel. Drop on an edge to put it beside, above or
              below; drop in the middle to add it as a tab.
            </p>
          </div>
          <LayoutPresets panels={panels} />
        </section>
      </div>
      <footer className="dialog__foot" hidden={isFolded}>
        <Button kind="quiet" title="The Balanced layout" onClick={service.reset}>
          Reset
        </Button>
        <span className="note grow" role="status">
          {isChanged ? 'Changed - saved as you go' : 'No changes since you opened this'}
        </span>
        <Button
          title="Put the layout back as it was when you opened this"
          disabled={!isChanged}
          onClick={() => restoreLayout(opened.layout, opened.activePresetId)}
        >
          Undo changes
        </Button>
        <Button kind="main" onClick={close}>
          Done
        </Button>
      </footer>
    </div>
  );
};
