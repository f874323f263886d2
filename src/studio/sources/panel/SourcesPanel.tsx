/*
 * Builds the sources panel: built-in overlays, layers, audio inputs and the people waiting to
 * join, with one confirmation dialog for deleting any of them. `useSourceRows` reads the Studio
 * state and turns it into row models together with their actions. The panel adds selection,
 * dragging and tallies to these. Every deletion first sets `toDelete`, which opens the question;
 * `confirmDelete` then does the work. Each change of the stacking order passes through `restack`,
 * which also selects the moved row.
 */
import '../sources.css';
import { Layers, Trash2 } from 'lucide-react';
import { useEffect, useState } from 'react';
import { AppModal, Button, EmptyState, useMenu } from '../../../ui';
import { useCapture } from '../../capture';
import { useGuests } from '../../guests';
import { useMedia } from '../../media';
import { useNotices, useStore, useStudio, useStudioStore } from '../../runtime';
import { useCanvas } from '../../scenes';
import { useStudioUi } from '../../selection';
import { useWebOverlays } from '../../webOverlays';
import { useSourceDialogs } from '../createSourceDialogs';
import { sceneOnCanvas } from '../dialogs/editedLayer';
import { AudioInputRows, listAudioInputRows } from './AudioInputRows';
import { listOverlays, OverlayRows } from './OverlayRows';
import { type Removable, removalOf, removalQuestion, removeSources } from './removal';
import { isLayerAtEdge, moveLayerToEdge, reorderForStorage } from './rowOrder';
import { useRowSelection } from './rowSelection';
import { tallyOfRow, useBuses } from './rowTally';
import { SourceRow } from './SourceRow';
import { listDoorRows, listSourceRows, type SourceRowModel } from './sourceRows';
import { useRowDrag } from './useRowDrag';

type SourcesPanelProps = {
  /** The source that is selected on the canvas. */
  selected: string | null;
  onSelect: (selectionKey: string) => void;
};

/**
 * Each part of the state is selected on its own, so a change elsewhere in the Studio does not
 * render the panel again. The hooks inside the arguments run at every render in the same order, as
 * React requires; none of them may be put behind a condition.
 */
const useSourceRows = () => {
  const store = useStudioStore();
  const { transports, actions: media } = useMedia();
  // Selecting the whole map renders the rows again whenever the transport of a clip changes, which
  // keeps `isPlaying` up to date.
  const playing = useStore(transports, (all) => all);
  const relays = useStudio((state) => state.relays);
  const system = useStudio((state) => state.system);
  const remoteProduction = useStudio((state) => state.remoteProduction);
  const guests = useGuests().actions;
  const rows = listSourceRows(
    {
      remoteSources: useStudio((state) => state.remoteSources),
      cameraSources: useStudio((state) => state.cameraSources),
      screenShares: useStudio((state) => state.screenShares),
      mediaSources: useStudio((state) => state.mediaSources),
      webSources: useStudio((state) => state.webSources),
      textSources: useStudio((state) => state.textSources),
      imageLayers: useStudio((state) => state.imageLayers),
      layerOrder: useStudio((state) => state.layerOrder),
    },
    {
      canvas: useCanvas().actions,
      capture: useCapture().actions,
      guests,
      media,
      isPlaying: (id) => playing[id]?.playing === true,
      webOverlays: useWebOverlays().actions,
      dialogs: useSourceDialogs().actions,
      // Read when a deletion runs, not when the rows are made. With two layers of one guest
      // deleted in turn, the second deletion must see that the first layer is gone.
      guestLayers: () => store.getState().remoteSources,
    },
    relays,
  );
  return { rows, atDoor: listDoorRows({ relays, system, remoteProduction }, { guests }) };
};

/** Lists all layers of the scene from front to back, and below them the inputs without a picture. */
export const SourcesPanel = ({ selected, onSelect }: SourcesPanelProps) => {
  const { setLayerOrder } = useCanvas().actions;
  const { openAddSource } = useSourceDialogs().actions;
  const { showNoticeModal } = useNotices().actions;
  const { rows, atDoor } = useSourceRows();
  // A webinar lists its people elsewhere and shows no mixer, so the rows have a volume here and guests are left out.
  const isWebinar = useStudio((state) => state.system === 'varbinar');
  // People at the door are taken out here because `atDoor` gives them rows of their own, even if
  // they still have layers from before.
  const layers = rows.filter((row) => !row.isAtDoor && !(isWebinar && row.relayId));
  const listed = [...layers, ...atDoor];
  const inputs = listAudioInputRows(useStudio((state) => state.channels));
  const overlays = listOverlays(useStudio((state) => state.sources));
  const buses = useBuses();
  const [toDelete, setToDelete] = useState<readonly Removable[]>();
  const scene = useStudio(sceneOnCanvas);
  const [shownScene, setShownScene] = useState(scene);
  // Setting state during rendering makes React start over before it shows anything, so the old
  // question never appears over the new scene. The comparison stops this from repeating.
  if (shownScene !== scene) {
    // The question was about the scene before.
    setShownScene(scene);
    setToDelete(undefined);
  }

  // Taken from `rows`, not from `layers`: guests that a webinar leaves out still have a place in
  // the stacking order, and would be missing from it otherwise.
  const ids = rows.map(({ id }) => id);
  const selection = useRowSelection(
    listed.map(({ selectionKey }) => selectionKey),
    selected,
    onSelect,
  );
  const several = listed.filter(({ selectionKey }) => selection.several.includes(selectionKey));
  // `removalOf` also gets the full list, because the question depends on what remains: deleting
  // one of a guest's two layers does not remove the guest.
  const askAbout = (chosen: readonly SourceRowModel[]) => setToDelete(removalOf(chosen, listed));
  const { answerRemoval } = useStudioUi();
  // Without a dependency list this runs after each render, so the handler asks about the sources
  // selected now and not about earlier ones. With fewer than two selected, no handler is given.
  useEffect(() => (several.length > 1 ? answerRemoval(() => askAbout(several)) : undefined));
  const severalMenu = useMenu('Selected sources', [
    { label: `Delete ${several.length} sources`, icon: Trash2, isDanger: true, onSelect: () => askAbout(several) },
  ]);

  const restack = (moved: string, backToFront: string[]) => {
    const row = rows.find(({ id }) => id === moved);
    if (row) onSelect(row.selectionKey);
    setLayerOrder(backToFront);
  };
  const drag = useRowDrag(ids, (dragged, target) => restack(dragged, reorderForStorage(ids, dragged, target)));
  // Serves both layers and people at the door. The context menu opens on a row that belongs to a
  // selection of several; elsewhere it has no handler.
  const layerRow = (row: SourceRowModel) => (
    <SourceRow
      key={row.id}
      row={row}
      hasVolume={isWebinar}
      {...drag.handlersFor(row.id)}
      className={row.id === drag.dragged ? 'is-dragging' : undefined}
      tally={tallyOfRow(row, buses)}
      isSelected={row.selectionKey === selected || several.includes(row)}
      isAtFront={isLayerAtEdge(ids, row.id, 'front')}
      isAtBack={isLayerAtEdge(ids, row.id, 'back')}
      onSelect={({ ctrlKey, metaKey }) => selection.click(row.selectionKey, ctrlKey || metaKey)}
      onContextMenu={several.length > 1 && several.includes(row) ? severalMenu.openAtPointer : undefined}
      onMoveToEdge={(edge) => restack(row.id, moveLayerToEdge(ids, row.id, edge))}
      onDelete={() => askAbout([row])}
    />
  );
  // Shows the order of the drag before it is stored. With `drag.order` as b, a, c, the layers a,
  // b, c get the places 1, 0, 2 and are shown as b, a, c.
  const inOrder = layers.toSorted((a, b) => drag.order.indexOf(a.id) - drag.order.indexOf(b.id));

  // The question closes before the work starts, so it cannot be confirmed twice. `removeSources`
  // collects the failures into one notice and gives back undefined if there were none.
  const confirmDelete = async (sources: readonly Removable[]) => {
    setToDelete(undefined);
    if (sources.length > 1) selection.clearSeveral();
    const notice = await removeSources(sources);
    if (notice) showNoticeModal(notice);
  };

  return (
    <>
      {listed.length + overlays.length + inputs.length === 0 && (
        <EmptyState icon={Layers}>
          <Button onClick={openAddSource}>Add a source</Button>
        </EmptyState>
      )}
      {overlays.length > 0 && (
        <OverlayRows
          overlays={overlays}
          selected={selected}
          onSelect={onSelect}
          onDelete={(overlay) => setToDelete([overlay])}
        />
      )}
      {inOrder.length > 0 && <ul aria-label="Layers">{inOrder.map(layerRow)}</ul>}
      {inputs.length > 0 && (
        <AudioInputRows rows={inputs} hasVolume={isWebinar} onDelete={(input) => setToDelete([input])} />
      )}
      {/* Below everything else, so that no row moves away under the pointer when somebody knocks. */}
      {atDoor.length > 0 && <ul aria-label="Waiting to join">{atDoor.map(layerRow)}</ul>}
      {severalMenu.menu}
      {toDelete && (
        <AppModal
          open
          {...removalQuestion(toDelete)}
          acceptText="Delete"
          declineText="Cancel"
          onConfirm={() => confirmDelete(toDelete)}
          onCancel={() => setToDelete(undefined)}
        />
      )}
    </>
  );
};
