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
  /** The box of the button, or the place of the pointer. */
  at: FloatingAt;
  /** A press on this button does not close the menu, because the button does that itself. */
  opener?: Element | null;
  onClose: () => void;
};

/** Open for as long as it is rendered. */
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

/** A menu, and the handlers that open it from a button or at the pointer. Render `menu` beside the button. */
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

/** A button with three dots that opens a menu. */
export const MenuButton = ({ label, entries, icon = EllipsisVertical }: MenuButtonProps) => {
  const { buttonProps, menu } = useMenu(label, entries);
  return (
    <>
      <IconButton icon={icon} label={label} {...buttonProps} />
      {menu}
    </>
  );
};
