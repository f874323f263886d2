import { Check, ChevronRight } from 'lucide-react';
import { type KeyboardEvent, useLayoutEffect, useRef, useState } from 'react';
import { classes } from '../classes';
import { useEscapeToClose } from '../page/escapeStack';
import { moveFocusByKey } from '../page/rovingFocus';
import { Icon, type IconDrawing } from '../pictures/Icon';

export type MenuEntry =
  | 'line'
  /** A heading for the next entries. */
  | { group: string }
  /** Says why the entry above cannot be chosen. */
  | { note: string }
  /** Opens a submenu. */
  | { label: string; entries: readonly MenuEntry[]; icon?: IconDrawing }
  | {
      label: string;
      onSelect: () => void;
      icon?: IconDrawing;
      /** At the end of the row, such as "Del". */
      shortcut?: string;
      /** A word at the end of the row, such as "New". */
      hint?: string;
      /** Explains that word. */
      hintText?: string;
      /** For an entry that is switched on or off. */
      isChecked?: boolean;
      /** A radio item: checking it unchecks the others. */
      isOneOfSeveral?: boolean;
      isDanger?: boolean;
      isDisabled?: boolean;
    };

type Choice = Extract<MenuEntry, { onSelect: unknown }>;
type Submenu = Extract<MenuEntry, { entries: unknown }>;

/** The items of one menu, without those of its submenus. */
const MENU_ITEM = ':scope > .menu__item';
const GAP = 4;

const roleOf = ({ isChecked, isOneOfSeveral }: Choice) =>
  isChecked === undefined
    ? { role: 'menuitem' }
    : { role: isOneOfSeveral ? 'menuitemradio' : 'menuitemcheckbox', 'aria-checked': isChecked };

/** A letter key moves to the next entry that begins with it. */
const findByLetter = (event: KeyboardEvent<HTMLElement>) => {
  if (event.key.length !== 1 || event.key === ' ' || event.altKey || event.ctrlKey || event.metaKey) return;
  const items = [...event.currentTarget.querySelectorAll<HTMLElement>(`${MENU_ITEM}:not(:disabled)`)];
  const after = items.indexOf(document.activeElement as HTMLElement) + 1;
  const letter = event.key.toLowerCase();
  const found = [...items.slice(after), ...items.slice(0, after)].find((item) =>
    item.textContent?.trim().toLowerCase().startsWith(letter),
  );
  found?.focus();
};

/** Moves the focus with the arrow and letter keys. */
export const moveInMenu = (event: KeyboardEvent<HTMLElement>): void => {
  if (!moveFocusByKey(event, MENU_ITEM)) findByLetter(event);
};

const ChoiceItem = ({ choice, onClose }: { choice: Choice; onClose: () => void }) => (
  <button
    type="button"
    className={classes('menu__item', choice.isDanger && 'menu__item--danger')}
    {...roleOf(choice)}
    tabIndex={-1}
    disabled={choice.isDisabled}
    title={choice.hintText}
    aria-description={choice.hintText ?? choice.hint}
    onClick={() => {
      // Close the menu first, so that a dialog that opens now later returns the focus to the menu's button.
      onClose();
      choice.onSelect();
    }}
  >
    {choice.icon && <Icon of={choice.icon} />}
    {choice.label}
    {choice.shortcut && <span className="kbd">{choice.shortcut}</span>}
    {choice.hint && (
      <span className="legend" aria-hidden>
        {choice.hint}
      </span>
    )}
    {choice.isChecked && (
      <span className="legend">
        <Icon of={Check} />
      </span>
    )}
  </button>
);

/** Places a submenu beside its row, on the side with enough room. */
const placeBeside = (menu: HTMLElement, row: Element) => {
  const beside = row.getBoundingClientRect();
  const { width, height } = menu.getBoundingClientRect();
  const furthest = window.innerWidth - width - GAP;
  const right = beside.right + GAP;
  const left = right <= furthest ? right : beside.left - width - GAP;
  menu.style.left = `${Math.max(GAP, Math.min(left < GAP ? furthest : left, furthest))}px`;
  menu.style.top = `${Math.max(GAP, Math.min(beside.top - 5, window.innerHeight - height - GAP))}px`;
};

type OpenSubmenuProps = { submenu: Submenu; onBack: () => void; onClose: () => void };

const OpenSubmenu = ({ submenu: { label, entries }, onBack, onClose }: OpenSubmenuProps) => {
  const menu = useRef<HTMLDivElement>(null);
  useEscapeToClose(true, onBack);
  useLayoutEffect(() => {
    const { current } = menu;
    if (!current?.previousElementSibling) return;
    current.showPopover();
    placeBeside(current, current.previousElementSibling);
  }, []);
  return (
    <div
      ref={menu}
      className="menu"
      popover="manual"
      role="menu"
      aria-label={label}
      tabIndex={-1}
      onKeyDown={(event) => {
        // Let the main menu handle Tab, which closes them all.
        if (event.key === 'Tab') return;
        event.stopPropagation();
        if (event.key === 'ArrowLeft') onBack();
        else moveInMenu(event);
      }}
    >
      <MenuItems entries={entries} onClose={onClose} />
    </div>
  );
};

type SubmenuItemProps = { submenu: Submenu; isOpen: boolean; onOpen: (isOpen: boolean) => void; onClose: () => void };

const SubmenuItem = ({ submenu, isOpen, onOpen, onClose }: SubmenuItemProps) => {
  const row = useRef<HTMLButtonElement>(null);
  const enter = () =>
    row.current?.nextElementSibling?.querySelector<HTMLElement>(`${MENU_ITEM}:not(:disabled)`)?.focus();
  return (
    <>
      <button
        ref={row}
        type="button"
        className="menu__item"
        role="menuitem"
        tabIndex={-1}
        aria-haspopup="menu"
        aria-expanded={isOpen}
        onPointerEnter={() => onOpen(true)}
        onClick={() => {
          onOpen(true);
          requestAnimationFrame(enter);
        }}
        onKeyDown={(event) => {
          if (event.key !== 'ArrowRight') return;
          event.preventDefault();
          event.stopPropagation();
          event.currentTarget.click();
        }}
      >
        {submenu.icon && <Icon of={submenu.icon} />}
        {submenu.label}
        <span className="legend">
          <Icon of={ChevronRight} />
        </span>
      </button>
      {isOpen && (
        <OpenSubmenu
          submenu={submenu}
          onBack={() => {
            onOpen(false);
            row.current?.focus();
          }}
          onClose={onClose}
        />
      )}
    </>
  );
};

export const MenuItems = ({ entries, onClose }: { entries: readonly MenuEntry[]; onClose: () => void }) => {
  const [openSubmenu, setOpenSubmenu] = useState<number>();
  return entries.map((entry, index) => {
    // The index, because two entries can have the same text, such as two copies of a scene.
    const key = index;
    if (entry === 'line') return <hr key={key} className="menu__line" />;
    if ('group' in entry)
      return (
        <p key={key} className="menu__group legend">
          {entry.group}
        </p>
      );
    if ('note' in entry)
      return (
        <p key={key} className="menu__note note">
          {entry.note}
        </p>
      );
    if (!('entries' in entry)) return <ChoiceItem key={key} choice={entry} onClose={onClose} />;
    return (
      <SubmenuItem
        key={key}
        submenu={entry}
        isOpen={openSubmenu === index}
        onOpen={(isOpen) => setOpenSubmenu(isOpen ? index : undefined)}
        onClose={onClose}
      />
    );
  });
};
