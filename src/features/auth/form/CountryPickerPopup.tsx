import { type KeyboardEvent, type RefObject, useEffect, useRef, useState } from 'react';
import { filterDialCountries, isoToFlag } from '../registration/dialCountries';
import { pickerPlace } from './pickerPlace';

type CountryPickerPopupProps = {
  open: boolean;
  selectedIso: string;
  onSelect: (iso: string) => void;
  onClose: () => void;
  /** The button that opened it: the picker stands beside it and gives the focus back to it. */
  returnFocusRef: RefObject<HTMLElement | null>;
};

const FOCUSABLE = 'input:enabled, button:enabled, [tabindex]:not([tabindex="-1"])';
const PLACES: Record<string, (current: number, last: number) => number> = {
  Home: () => 0,
  End: (_current, last) => last,
  ArrowDown: (current, last) => (current === last ? 0 : current + 1),
  ArrowUp: (current, last) => (current <= 0 ? last : current - 1),
};

/** The keys of a list work from the search field too: a person types, then goes down. */
const moveFocus = (event: KeyboardEvent<HTMLElement>) => {
  const { key, shiftKey, currentTarget } = event;
  const rows = [...currentTarget.querySelectorAll<HTMLElement>('[role="option"]')];
  const place = PLACES[key]?.(rows.indexOf(document.activeElement as HTMLElement), rows.length - 1);
  const all = [...currentTarget.querySelectorAll<HTMLElement>(FOCUSABLE)];
  const [edge, other] = shiftKey ? [all[0], all.at(-1)] : [all.at(-1), all[0]];
  const goal = key === 'Tab' ? document.activeElement === edge && other : place !== undefined && rows[place];
  if (!goal) return;
  event.preventDefault();
  goal.focus();
};

const OpenPicker = ({ selectedIso, onSelect, onClose, returnFocusRef }: CountryPickerPopupProps) => {
  const dialog = useRef<HTMLDialogElement>(null);
  const [search, setSearch] = useState('');
  const countries = filterDialCountries(search);

  useEffect(() => {
    const opener = returnFocusRef.current;
    if (opener && dialog.current) {
      const view = { width: window.innerWidth, height: window.innerHeight };
      const { width, maxHeight, left, top } = pickerPlace(opener.getBoundingClientRect(), view);
      Object.assign(dialog.current.style, {
        width: `${width}px`,
        height: `${maxHeight}px`,
        left: `${left}px`,
        top: `${top}px`,
      });
    }
    dialog.current?.showModal();
    return () => {
      requestAnimationFrame(() => opener?.focus());
    };
  }, [returnFocusRef]);

  return (
    <dialog
      ref={dialog}
      className="menu picker"
      aria-label="Choose phone prefix"
      onCancel={(event) => {
        event.preventDefault();
        onClose();
      }}
      onMouseDown={(event) => {
        // Beside the dialog a press meets its backdrop, which belongs to the dialog itself.
        if (event.target === event.currentTarget) onClose();
      }}
      onKeyDown={moveFocus}
    >
      <div className="picker__content">
        <input
          className="input"
          type="text"
          placeholder="Search country or dial code"
          aria-label="Search country or dial code"
          autoComplete="off"
          value={search}
          onChange={(event) => setSearch(event.currentTarget.value)}
          onKeyDown={(event) => {
            // The form around the picker must not be submitted.
            if (event.key === 'Enter') event.preventDefault();
          }}
        />
        <div className="picker__rows scroll" role="listbox" aria-label="Countries">
          {countries.map(({ iso, name, dial }) => (
            <button
              key={iso}
              type="button"
              role="option"
              className="menu__item"
              aria-selected={iso === selectedIso}
              onClick={() => {
                onSelect(iso);
                onClose();
              }}
            >
              <span aria-hidden="true">{isoToFlag(iso)}</span>
              <span className="cut">{name}</span>
              <span className="legend">{dial}</span>
            </button>
          ))}
          {countries.length === 0 && <p className="note picker__none">No countries found</p>}
        </div>
      </div>
    </dialog>
  );
};

/** Each opening starts with an empty search. */
export const CountryPickerPopup = (props: CountryPickerPopupProps) => (props.open ? <OpenPicker {...props} /> : null);
