/*
 * Shows the filter chain of one source in a floating panel, with a row for each filter the
 * catalogue knows and a button to add more. The chain itself belongs to the parent, and the panel
 * only passes its change functions on. Its own state is the expanded row and its place in the
 * window. That place is read from localStorage when the panel opens and saved when the pointer is
 * released after a drag.
 */
import './filters.css';
import { Plus, SlidersHorizontal } from 'lucide-react';
import { useEffect, useId, useLayoutEffect, useRef, useState } from 'react';
import { Button, DialogHead, EmptyState, useEscapeToClose, useFocusReturn, usePopover } from '../../../ui';
import { addSourceFilter, FILTER_CATALOGUE, filterCatalogEntry, MOST_FILTERS } from '../../filters';
import { type ChainEditing, FilterRow } from './FilterRow';
import { clampPanelPosition, panelPosition } from './panelPosition';

type FiltersPanelProps = ChainEditing & { title: string; isLocked: boolean; onClose: () => void };

/** Opens the panel where it was left. The page's code for floating panels moves it. */
const useKeptPosition = () => {
  const panel = useRef<HTMLElement>(null);
  // A layout effect runs before the browser paints, so the panel does not show up in its usual
  // place first and then jump. Its size can already be measured here, and clamping needs it.
  useLayoutEffect(() => {
    const element = panel.current;
    const kept = panelPosition.load(localStorage);
    if (!element || !kept) return;
    const { offsetWidth: width, offsetHeight: height } = element;
    // A place kept on a larger display is pulled back: with x at 1800 and a window 1280 wide, x
    // becomes 1160, which leaves 120 pixels of the panel in view.
    const { x, y } = clampPanelPosition(kept, { width, height }, { width: innerWidth, height: innerHeight });
    Object.assign(element.style, {
      inset: `${y}px auto auto ${x}px`,
      maxHeight: `calc(100vh - ${y}px)`,
      positionTryFallbacks: 'none',
    });
  }, []);
  const keepPosition = () => {
    const { x = 0, y = 0 } = panel.current?.getBoundingClientRect() ?? {};
    // Without an inline translate the panel has not been dragged, so a plain click in it saves
    // nothing. The measured rectangle already includes the translate, so x and y are the place on
    // the screen.
    if (panel.current?.style.translate) panelPosition.save(localStorage, { x, y });
  };
  // Listens on the window, because the pointer may be released outside the panel. The listener
  // removes itself after one release, and the next press inside the panel adds it again.
  return { panel, keepAfterDrag: () => window.addEventListener('pointerup', keepPosition, { once: true }) };
};

const AddFilter = ({ filters, onChange }: Pick<ChainEditing, 'filters' | 'onChange'>) => {
  // Counts the filters in the whole chain, including any of a kind that the catalogue lacks and
  // that therefore gets no row.
  const isFull = filters.length >= MOST_FILTERS;
  const { buttonProps, popover } = usePopover('Add filter', (close) => (
    <>
      {FILTER_CATALOGUE.map(({ kind, label, description }) => (
        <button
          key={kind}
          type="button"
          className="filter-kind"
          onClick={() => {
            close();
            onChange((chain) => addSourceFilter(chain, kind));
          }}
        >
          {label}
          <span className="note">{description}</span>
        </button>
      ))}
      <Button kind="quiet" onClick={close}>
        Cancel
      </Button>
    </>
  ));
  return (
    <>
      <Button
        kind="main"
        icon={Plus}
        disabled={isFull}
        title={isFull ? `A source can have up to ${MOST_FILTERS} filters.` : undefined}
        {...buttonProps}
      >
        Add filter
      </Button>
      {popover}
    </>
  );
};

/** Not modal, so that the operator can watch Preview and take a scene to air. */
export const FiltersPanel = ({ title, isLocked, onClose, ...chain }: FiltersPanelProps) => {
  const { filters } = chain;
  const { panel, keepAfterDrag } = useKeptPosition();
  // The id of the one expanded filter, or an empty text for none. Expanding another row closes the
  // former, and a click on the open row sets it back to empty.
  const [expanded, setExpanded] = useState('');
  const titleId = useId();
  // Escape closes the panel only while the focus is inside it, since the operator may be working
  // elsewhere in the studio with the panel open.
  useEscapeToClose(true, onClose, { isActive: () => panel.current?.contains(document.activeElement) ?? false });
  useFocusReturn(panel);
  // Moves the focus into the panel as it opens, which the check for Escape above relies on. The
  // section can take it because of its tabIndex of -1.
  useEffect(() => panel.current?.focus({ preventScroll: true }), [panel]);

  return (
    <section
      ref={panel}
      className="dialog filters"
      role="dialog"
      aria-label={`Filters for ${title}`}
      tabIndex={-1}
      data-escape-passive
      data-floating-panel
      onPointerDown={keepAfterDrag}
    >
      <DialogHead
        id={titleId}
        title="Filters"
        note={`${title} · applied in the order below, top to bottom`}
        closeLabel="Close filters"
        onClose={onClose}
      />
      {isLocked && (
        <p className="note filters__locked">This source is locked on the canvas. Its filters can still be changed.</p>
      )}
      {filters.length === 0 ? (
        <EmptyState
          icon={SlidersHorizontal}
          title="No filters yet"
          text="Add one to key out a background, grade the picture, sharpen it or apply a LUT."
        />
      ) : (
        <ul className="filters__chain scroll">
          {filters.map(
            (filter) =>
              filterCatalogEntry(filter.kind) && (
                <FilterRow
                  key={filter.id}
                  filter={filter}
                  isExpanded={expanded === filter.id}
                  onExpand={() => setExpanded((open) => (open === filter.id ? '' : filter.id))}
                  {...chain}
                />
              ),
          )}
        </ul>
      )}
      <footer className="dialog__foot">
        <AddFilter {...chain} />
      </footer>
    </section>
  );
};
