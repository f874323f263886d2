/*
 * Shows a searchable list of countries with their dial codes in a dialog beside the button that
 * opened it. The search text is the only state that changes; each render filters the countries by
 * it. Keys pressed in the field or on a row bubble up to `moveAmongRows`, which moves the real
 * focus among the rows. A click on a row reports its `iso` and closes the picker.
 */
import { type KeyboardEvent, type RefObject, useId, useState } from 'react';
import { DialogFrame } from '../../../ui';
import { filterDialCountries, isoToFlag } from '../registration/dialCountries';
import { pickerPlace } from './pickerPlace';

type CountryPickerPopupProps = {
  selectedIso: string;
  onSelect: (iso: string) => void;
  onClose: () => void;
  /** The button that opened the picker, which appears beside it. */
  anchorRef: RefObject<HTMLElement | null>;
};

/**
 * Gives the next row for a key. `current` is -1 while the focus is in the search field, so with
 * five rows ArrowDown goes to row 0 and ArrowUp to row 4. From row 4, ArrowDown wraps round to 0.
 */
const ROW_AFTER_KEY: Record<string, (current: number, last: number) => number> = {
  Home: () => 0,
  End: (_current, last) => last,
  ArrowDown: (current, last) => (current === last ? 0 : current + 1),
  ArrowUp: (current, last) => (current <= 0 ? last : current - 1),
};

/** The arrow keys also work in the search field, so that a person can type and then move down to the list. */
const moveAmongRows = (event: KeyboardEvent<HTMLElement>) => {
  // Read from the page at each key press, so the rows match the present search result.
  const rows = [...event.currentTarget.querySelectorAll<HTMLElement>('[role="option"]')];
  const current = rows.indexOf(document.activeElement as HTMLElement);
  // Other keys give -1, and `rows[-1]` is undefined. An empty list also ends up with no row.
  const next = rows[ROW_AFTER_KEY[event.key]?.(current, rows.length - 1) ?? -1];
  // Returning before `preventDefault` lets ordinary typing reach the search field.
  if (!next) return;
  event.preventDefault();
  next.focus();
};

/**
 * Without an anchor there is no inline position, and the dialog keeps the one from its styles.
 */
const placeBeside = (anchor: HTMLElement | null) =>
  anchor
    ? pickerPlace(anchor.getBoundingClientRect(), { width: window.innerWidth, height: window.innerHeight })
    : undefined;

export const CountryPickerPopup = ({ selectedIso, onSelect, onClose, anchorRef }: CountryPickerPopupProps) => {
  const titleId = useId();
  const [search, setSearch] = useState('');
  // Measured once, at the first render. The picker keeps its place while the list shrinks during a
  // search, and does not follow later changes of the window size.
  const [place] = useState(() => placeBeside(anchorRef.current));
  const countries = filterDialCountries(search);

  return (
    <DialogFrame className="picker" style={place} labelledBy={titleId} onClose={onClose}>
      <h2 className="hidden-text" id={titleId}>
        Choose phone prefix
      </h2>
      {/* biome-ignore lint/a11y/noStaticElementInteractions: handles the keys of the controls inside. */}
      <div className="picker__content" onKeyDown={moveAmongRows}>
        <input
          className="input"
          type="text"
          placeholder="Search country or dial code"
          aria-label="Search country or dial code"
          autoComplete="off"
          data-first-focus
          value={search}
          onChange={(event) => setSearch(event.currentTarget.value)}
        />
        <div className="picker__rows scroll" role="listbox" aria-label="Countries" tabIndex={-1}>
          {countries.map(({ iso, name, dial }) => (
            <button
              key={iso}
              type="button"
              role="option"
              className="menu__item"
              aria-selected={iso === selectedIso}
              onClick={() => {
                // The choice is reported before closing, while the picker is still open.
                onSelect(iso);
                onClose();
              }}
            >
              <span className="flag" aria-hidden="true">
                {isoToFlag(iso)}
              </span>
              <span className="cut">{name}</span>
              <span className="legend">{dial}</span>
            </button>
          ))}
          {countries.length === 0 && <p className="note picker__none">No countries found</p>}
        </div>
      </div>
    </DialogFrame>
  );
};
