/*
 * Draws one filter of a chain as a row with its switch, summary, move and delete buttons, and
 * below it the settings while the row is expanded. Nothing is changed here directly: the buttons
 * and fields hand a function to onChange or onSlide, and the owner of the chain applies it to the
 * current filters. These functions find their filter by id, not by its place, so they still fit if
 * the order has changed in between. Which row is expanded is up to the parent.
 */
import { ChevronDown, ChevronUp, Eye, EyeOff, Trash2 } from 'lucide-react';
import { Button, classes, IconButton, RowKeys } from '../../../ui';
import {
  defaultFilterSettings,
  filterCatalogEntry,
  filterSummaryText,
  isFilterParamVisible,
  LONGEST_FILTER_NAME,
  moveSourceFilterBy,
  removeSourceFilter,
  renameSourceFilter,
  resetFilterSettings,
  type SourceFilter,
  toggleSourceFilter,
  updateFilterSettings,
} from '../../filters';
import { KeptNameField } from '../dialogs/KeptNameField';
import { FilterParamControl, type PickFilterFile } from './FilterParamControl';

/**
 * Takes a chain and returns the one to put in its place. The input is read-only, so a change has
 * to build a new array.
 */
export type ChainChange = (filters: readonly SourceFilter[]) => SourceFilter[];
export type ChainEditing = {
  /**
   * The chain as it is drawn, which may hold values of a slider that is still being dragged. Use
   * it for display, and the argument of the change function for edits.
   */
  filters: readonly SourceFilter[];
  /** Gets the current chain, since other settings may change while a file is being chosen. */
  onChange: (change: ChainChange) => void;
  /** The same, for each value while a slider is dragged. */
  onSlide: (change: ChainChange) => void;
  onPickFile: PickFilterFile;
};

type FilterRowProps = ChainEditing & {
  filter: SourceFilter;
  isExpanded: boolean;
  onExpand: () => void;
};

const FilterBody = ({ filter, onChange, onSlide, onPickFile }: ChainEditing & { filter: SourceFilter }) => {
  const { id, kind, name, settings } = filter;
  // May be undefined for a kind that the catalogue does not have. The name field and the reset
  // button are then drawn without any parameters between them.
  const entry = filterCatalogEntry(kind);
  const usual = defaultFilterSettings(kind);
  // Compares only the settings that have a default. With a default of 50, a stored 50 counts as
  // usual and a stored "50" does not, because the types differ too. A kind without defaults counts
  // as usual, which disables the reset button.
  const isUsual = Object.entries(usual).every(([key, value]) => settings[key] === value);
  return (
    <div className="filter__body">
      <KeptNameField
        name={name}
        maxLength={LONGEST_FILTER_NAME}
        onChange={(text) => onChange((chain) => renameSourceFilter(chain, id, text))}
      />
      {entry?.params
        .filter((param) => isFilterParamVisible(entry, param, settings))
        .map((param) => (
          <FilterParamControl
            key={param.key}
            param={param}
            value={settings[param.key]}
            onChange={(value) => onChange((chain) => updateFilterSettings(chain, id, { [param.key]: value }))}
            onSlide={(value) => onSlide((chain) => updateFilterSettings(chain, id, { [param.key]: value }))}
            onPickFile={onPickFile}
          />
        ))}
      <Button kind="quiet" disabled={isUsual} onClick={() => onChange((chain) => resetFilterSettings(chain, id))}>
        Reset to defaults
      </Button>
    </div>
  );
};

export const FilterRow = ({ filter, isExpanded, onExpand, ...chain }: FilterRowProps) => {
  const { id, name, enabled } = filter;
  // The ends of this list decide which move buttons are disabled. In a chain of a, b and c, a
  // cannot move earlier and c cannot move later; a filter that is alone can do neither.
  const { filters, onChange } = chain;
  return (
    <li className="filter">
      <div className={classes('row', !enabled && 'row--off')}>
        <IconButton
          icon={enabled ? Eye : EyeOff}
          label={`${enabled ? 'Disable' : 'Enable'} ${name}`}
          isLit={enabled}
          data-tip={enabled ? 'On' : 'Off - kept in the chain, and skipped'}
          onClick={() => onChange((list) => toggleSourceFilter(list, id))}
        />
        <button type="button" className="row__text" aria-expanded={isExpanded} onClick={onExpand}>
          <span className="row__name">{name}</span>
          <span className="row__more">{filterSummaryText(filter)}</span>
        </button>
        <RowKeys>
          <IconButton
            icon={ChevronUp}
            label={`Move ${name} earlier`}
            data-tip="Earlier in the chain"
            disabled={filters[0]?.id === id}
            onClick={() => onChange((list) => moveSourceFilterBy(list, id, -1))}
          />
          <IconButton
            icon={ChevronDown}
            label={`Move ${name} later`}
            data-tip="Later in the chain"
            disabled={filters.at(-1)?.id === id}
            onClick={() => onChange((list) => moveSourceFilterBy(list, id, 1))}
          />
          <IconButton
            icon={Trash2}
            label={`Delete ${name}`}
            onClick={() => onChange((list) => removeSourceFilter(list, id))}
          />
        </RowKeys>
      </div>
      {isExpanded && <FilterBody filter={filter} {...chain} />}
    </li>
  );
};
