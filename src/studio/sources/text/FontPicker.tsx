/*
 * Shows the chosen font on a button that opens a searchable list. `FontPicker` owns the open state
 * and the ways to close; `FontList` is mounted only while open, so its query and scroll position
 * start afresh each time. The list has the full height of all matches, but draws just the rows
 * near the visible part and places them by their `top`.
 */
import { type KeyboardEvent, useEffect, useEffectEvent, useId, useMemo, useRef, useState } from 'react';
import { TextField, useEscapeToClose } from '../../../ui';
import { FONT_LIST_HEIGHT_PX, FONT_ROW_HEIGHT_PX, fontRowsInView, searchFontFamilies } from './fontFamilies';

type FontPickerProps = {
  families: readonly string[];
  value: string;
  isLoading: boolean;
  onChange: (family: string) => void;
};

/**
 * `JSON.stringify` quotes and escapes the name, so a family with spaces, digits or quotes stays
 * one valid CSS string.
 */
const faceOf = (family: string) => ({ fontFamily: `${JSON.stringify(family)}, sans-serif` });

const FontList = ({ families, value, isLoading, onChange }: FontPickerProps) => {
  const [query, setQuery] = useState('');
  const [scrollTop, setScrollTop] = useState(0);
  const list = useRef<HTMLDivElement>(null);
  // Scrolling renders the list again; the memo keeps it from searching all families each time.
  const matches = useMemo(() => searchFontFamilies(families, query), [families, query]);
  // With many matches and `scrollTop` 270, `first` is 10 - 4 = 6 and `end` is 19 + 4 = 23, so 17
  // rows exist.
  const { first, end } = fontRowsInView(scrollTop, matches.length);

  // The state and the element both go back to the top. With an old, deep scroll position, a
  // shorter result could get a range that holds no rows.
  const search = (text: string) => {
    setQuery(text);
    setScrollTop(0);
    list.current?.scrollTo(0, 0);
  };
  const chooseFirst = (event: KeyboardEvent) => {
    // While an input method is composing, Enter confirms the composed text and must not choose a
    // font.
    if (event.key !== 'Enter' || event.nativeEvent.isComposing) return;
    // The focus returns to the picker's button, and the same key would press it.
    event.preventDefault();
    // Enter takes the top match, or does nothing if there is none.
    if (matches[0]) onChange(matches[0]);
  };

  return (
    <div className="font-picker__drop">
      <TextField
        label="Search fonts"
        hideLabel
        autoFocus
        spellCheck={false}
        placeholder={isLoading ? 'Reading the fonts on this computer…' : `Search ${families.length} fonts`}
        value={query}
        onChange={search}
        onKeyDown={chooseFirst}
      />
      <div
        ref={list}
        className="scroll"
        style={{ height: FONT_LIST_HEIGHT_PX }}
        onScroll={(event) => setScrollTop(event.currentTarget.scrollTop)}
      >
        {matches.length === 0 ? (
          <p className="note">{isLoading ? 'Loading…' : 'Nothing matches'}</p>
        ) : (
          <div role="listbox" aria-label="Fonts" style={{ height: matches.length * FONT_ROW_HEIGHT_PX }}>
            {matches.slice(first, end).map((family, index) => (
              <button
                key={family}
                type="button"
                role="option"
                className="cut"
                aria-selected={family === value}
                style={{ ...faceOf(family), top: (first + index) * FONT_ROW_HEIGHT_PX, height: FONT_ROW_HEIGHT_PX }}
                onClick={() => onChange(family)}
              >
                {family}
              </button>
            ))}
          </div>
        )}
      </div>
    </div>
  );
};

export const FontPicker = ({ onChange, ...list }: FontPickerProps) => {
  const id = useId();
  const [isOpen, setOpen] = useState(false);
  const picker = useRef<HTMLDivElement>(null);
  const button = useRef<HTMLButtonElement>(null);
  // The search field had the focus and is about to unmount, so the focus goes to the button.
  // Escape and a choice both end here.
  const close = () => {
    setOpen(false);
    button.current?.focus();
  };
  useEscapeToClose(isOpen, close);

  // A press outside closes without moving the focus, which leaves it to the pressed element. The
  // button is inside `picker`, so pressing it is ignored here; otherwise its click would open the
  // list again.
  const closeBeside = useEffectEvent(({ target }: Event) => {
    if (target instanceof Node && !picker.current?.contains(target)) setOpen(false);
  });
  useEffect(() => {
    if (!isOpen) return;
    // The capture phase sees the press even if an element stops it from bubbling. Removal needs
    // the same flag to match.
    document.addEventListener('pointerdown', closeBeside, { capture: true });
    return () => document.removeEventListener('pointerdown', closeBeside, { capture: true });
  }, [isOpen]);

  return (
    <div ref={picker} className="field font-picker">
      <span className="field__label" id={`${id}-label`}>
        Font
      </span>
      <button
        ref={button}
        id={id}
        type="button"
        className="select cut"
        style={faceOf(list.value)}
        aria-labelledby={`${id}-label ${id}`}
        aria-haspopup="listbox"
        aria-expanded={isOpen}
        onClick={() => setOpen(!isOpen)}
      >
        {list.value}
      </button>
      {isOpen && (
        <FontList
          {...list}
          onChange={(family) => {
            onChange(family);
            close();
          }}
        />
      )}
    </div>
  );
};
