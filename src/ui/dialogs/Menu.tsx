import { EllipsisVertical } from 'lucide-react';
import { type MouseEvent, type ReactNode, useEffect, useRef, useState } from 'react';
import { createPortal } from 'react-dom';
import { IconButton } from '../controls/IconButton';
import type { IconDrawing } from '../pictures/Icon';
import { type FloatingAt, useFloating } from './floating';
import { type MenuEntry, MenuItems, moveInMenu } from './MenuItems';

type MenuProps = {
  label: string;
  entries: readonly MenuEntry[];
  head?: ReactNode;
  /** What it belongs to: the box of its button, or the pointer. */
  at: FloatingAt;
  /** A press on the button that opened the menu is that button's own matter. */
  opener?: Element | null;
  onClose: () => void;
};

/** Open for as long as it is drawn. Lies above everything else. */
export const Menu = ({ label, entries, head, at, opener, onClose }: MenuProps) => {
  const menu = useRef<HTMLDivElement>(null);
  useFloating(menu, { at, opener, onClose });
  useEffect(() => menu.current?.querySelector<HTMLElement>('.menu__item:not(:disabled)')?.focus(), []);

  return createPortal(
    <div
      ref={menu}
      className="menu"
      popover="manual"
      role="menu"
      aria-label={label}
      tabIndex={-1}
      onKeyDown={(event) => {
        if (event.key === 'Tab') onClose();
        else moveInMenu(event);
      }}
    >
      {head && <div className="menu__head">{head}</div>}
      <MenuItems entries={entries} onClose={onClose} />
    </div>,
    document.body,
  );
};

type MenuButtonProps = { label: string; entries: readonly MenuEntry[]; icon?: IconDrawing };

type OpenMenu = { at: FloatingAt; opener: Element | null };

/** A menu with the handlers that open it, from a button or under the pointer. Draw its `menu` beside the button. */
export const useMenu = (label: string, entries: readonly MenuEntry[], head?: ReactNode) => {
  const [open, setOpen] = useState<OpenMenu | null>(null);
  const close = () => setOpen(null);

  return {
    buttonProps: {
      'aria-haspopup': 'menu',
      'aria-expanded': open?.opener !== null && open !== null,
      onClick: ({ currentTarget }: MouseEvent) =>
        setOpen(open ? null : { at: currentTarget.getBoundingClientRect(), opener: currentTarget }),
    } as const,
    openAtPointer: (event: MouseEvent) => {
      event.preventDefault();
      const { clientX: left, clientY: top } = event;
      setOpen({ at: { left, right: left, top, bottom: top }, opener: null });
    },
    menu: open && <Menu label={label} entries={entries} head={head} {...open} onClose={close} />,
  };
};

/** The three dots at the end of a row or a bar. */
export const MenuButton = ({ label, entries, icon = EllipsisVertical }: MenuButtonProps) => {
  const { buttonProps, menu } = useMenu(label, entries);
  return (
    <>
      <IconButton icon={icon} label={label} {...buttonProps} />
      {menu}
    </>
  );
};
