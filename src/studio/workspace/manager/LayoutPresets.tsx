/*
 * Offers the layouts to choose from and lets the operator save the present one under a name. The
 * list joins the user's presets with the catalog; choosing a tile goes through the panel windows,
 * while saving and deleting go to the layout service. The form for saving appears only where
 * layouts can be saved. Deleting takes two steps: the bin button remembers the preset, which opens
 * a question, and only accepting it deletes.
 */
import { Trash2 } from 'lucide-react';
import { type FormEvent, type KeyboardEvent, useRef, useState } from 'react';
import { flushSync } from 'react-dom';
import { AppModal, Button, IconButton, TextField } from '../../../ui';
import type { DockPanels } from '../dock/dockPanels';
import { WorkspaceMiniMap } from '../dock/WorkspaceMiniMap';
import { useWorkspaceLayout, useWorkspaceLayoutState } from '../frame/useWorkspaceLayout';
import type { WorkspaceLayout } from '../layout/layoutModel';
import { presetCatalog } from '../layout/presets';
import { MOST_PRESETS } from '../layout/workspaceLayoutStore';
import { usePanelWindows } from '../windows/panelWindows';

/**
 * Shows one of three things: a note when the list is full, a link, or the form that the link
 * opens.
 */
const SaveLayout = () => {
  const { saveUserPreset } = useWorkspaceLayout();
  const isFull = useWorkspaceLayoutState(({ userPresets }) => userPresets.length >= MOST_PRESETS);
  const [isOpen, setOpen] = useState(false);
  const [name, setName] = useState('');
  // Empty while the form is shown, because the link is then not in the page.
  const opener = useRef<HTMLButtonElement>(null);

  // Saving and Cancel clear the name, while Escape hands it back, so that a half-typed name is
  // there when the form is opened again.
  const close = (keptName = '') => {
    setName(keptName);
    // Forces the link into the page at once. With an ordinary update it would not exist yet on the
    // next line, and the focus would be lost.
    flushSync(() => setOpen(false));
    // There may be no link to focus, for example when the preset just saved has filled the list
    // and the note is shown instead.
    opener.current?.focus();
  };
  const save = (event: FormEvent) => {
    // Otherwise the browser would submit the form itself and load the page anew.
    event.preventDefault();
    saveUserPreset(name);
    close();
  };
  const closeByEscape = (event: KeyboardEvent) => {
    if (event.key !== 'Escape') return;
    // Handled here, so that Escape does not close the window.
    event.preventDefault();
    close(name);
  };

  // The early returns come after all the hooks, because React needs the same hooks in the same
  // order on each render.
  if (isFull) return <p className="note">Keeping up to {MOST_PRESETS} layouts. Delete one to save another.</p>;
  if (!isOpen)
    return (
      <button ref={opener} type="button" className="link" onClick={() => setOpen(true)}>
        Save this layout
      </button>
    );
  return (
    <form className="manager__save" onSubmit={save} onKeyDown={closeByEscape}>
      <TextField
        label="Layout name"
        hideLabel
        placeholder="Name, e.g. Interview"
        maxLength={80}
        autoFocus
        value={name}
        onChange={setName}
      />
      <Button type="submit" disabled={name.trim() === ''}>
        Save
      </Button>
      <Button kind="quiet" onClick={() => close()}>
        Cancel
      </Button>
    </form>
  );
};

export const LayoutPresets = ({ panels }: { panels: DockPanels }) => {
  const { deleteUserPreset, canSaveLayouts } = useWorkspaceLayout();
  const { applyPreset } = usePanelWindows();
  // The preset that the question is about; undefined means that no question is open.
  const [deleting, setDeleting] = useState<WorkspaceLayout>();
  const userPresets = useWorkspaceLayoutState((state) => state.userPresets);
  const activePresetId = useWorkspaceLayoutState((state) => state.activePresetId);
  return (
    <>
      <div className="manager__heading">
        <h3>Layouts</h3>
        {canSaveLayouts && <SaveLayout />}
      </div>
      <ul className="manager__presets">
        {presetCatalog(userPresets).map(({ preset, description }) => (
          <li key={preset.id}>
            <button
              type="button"
              className="tile"
              aria-pressed={preset.id === activePresetId}
              onClick={() => applyPreset(preset)}
            >
              <WorkspaceMiniMap tree={preset.tree} panels={panels} />
              <span className="manager__preset">
                <span className="cut">{preset.name}</span>
                <span className="note">{description}</span>
              </span>
            </button>
            {preset.origin === 'user' && (
              <IconButton
                icon={Trash2}
                label={`Delete the layout ${preset.name}`}
                data-tip="Delete this saved layout"
                onClick={() => setDeleting(preset)}
              />
            )}
          </li>
        ))}
      </ul>
      {deleting && (
        <AppModal
          open
          title={`Delete the layout “${deleting.name}”?`}
          text="It is deleted on all your computers. You cannot undo this."
          acceptText="Delete layout"
          declineText="Keep layout"
          acceptKind="danger"
          onConfirm={() => {
            // Declining only clears the remembered preset, so this is the one place where the list
            // loses an entry.
            deleteUserPreset(deleting.id);
            setDeleting(undefined);
          }}
          onCancel={() => setDeleting(undefined)}
        />
      )}
    </>
  );
};
