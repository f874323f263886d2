/*
 * Shows one row for each enabled built-in overlay, with keys to hide and delete it. `listOverlays`
 * decides which overlays are listed, and the component compares each of them in two compositions:
 * the one being edited in the Studio and the one that the program has on air. That comparison
 * gives the row its tally, while the eye follows the edited composition alone.
 */
import { Bell, Eye, EyeOff, Image, MessageSquare, Trash2 } from 'lucide-react';
import { useStore } from '../../../store';
import { IconButton, type IconDrawing, Row, RowKeys } from '../../../ui';
import { type Composition, type DrawnOverlayKey, isBuiltInShown, OVERLAY_NAMES } from '../../composition';
import { OVERLAY_KEYS } from '../../drawing';
import { useProgram } from '../../program';
import { isOnAir, useStudio } from '../../runtime';
import { useCanvas } from '../../scenes';
import type { Removable } from './removal';

const ICONS: Record<DrawnOverlayKey, IconDrawing> = { alertBox: Bell, logoOverlay: Image, chatBox: MessageSquare };

/**
 * Enabled is not the same as visible: a hidden overlay keeps its row, so that it can be shown
 * again. `filter` makes a new array, so `reverse` leaves the shared `OVERLAY_KEYS` as it is.
 */
export const listOverlays = (sources: Composition['sources']): DrawnOverlayKey[] =>
  OVERLAY_KEYS.filter((key) => sources[key]?.enabled).reverse();

type OverlayRowsProps = {
  overlays: readonly DrawnOverlayKey[];
  selected: string | null;
  onSelect: (selectionKey: string) => void;
  onDelete: (overlay: Removable) => void;
};

/** The overlays that the Studio draws itself. They are always in front of every layer, so they are listed apart. */
export const OverlayRows = ({ overlays, selected, onSelect, onDelete }: OverlayRowsProps) => {
  const { toggleSourceVisibility, removeSource } = useCanvas().actions;
  const sources = useStudio((state) => state.sources);
  const isLive = useStudio(isOnAir);
  const vero = useStore(useProgram().onAir, ({ composition }) => composition);
  return (
    <ul aria-label="Overlays">
      {overlays.map((key) => {
        const name = OVERLAY_NAMES[key];
        const isVisible = isBuiltInShown({ sources }, key);
        // Being on Vero comes first in the tally: such an overlay reads "air" while live and
        // nothing otherwise, even if it is visible here. "next" is left for one that is visible
        // here but not on Vero.
        const isOnVero = isBuiltInShown(vero, key);
        return (
          <Row
            key={key}
            icon={ICONS[key]}
            name={name}
            more="In front of every layer"
            tally={isOnVero ? (isLive ? 'air' : undefined) : isVisible ? 'next' : undefined}
            isSelected={selected === `overlay:${key}`}
            isOff={!isVisible}
            onSelect={() => onSelect(`overlay:${key}`)}
          >
            <RowKeys>
              <IconButton
                icon={isVisible ? Eye : EyeOff}
                label={`${isVisible ? 'Hide' : 'Show'} ${name}`}
                data-press-once
                onClick={() => toggleSourceVisibility(key)}
              />
              <IconButton
                icon={Trash2}
                label={`Delete ${name}`}
                onClick={() => onDelete({ name, remove: () => removeSource(key) })}
              />
            </RowKeys>
          </Row>
        );
      })}
    </ul>
  );
};
