import { EllipsisVertical } from 'lucide-react';
import { type MouseEvent, type ReactNode, useEffect, useEffectEvent, useLayoutEffect, useRef, useState } from 'react';
import { createPortal } from 'react-dom';
import { useFocusReturn } from './focusReturn';
import type { IconDrawing } from './Icon';
import { IconButton } from './IconButton';
import { type MenuEntry, MenuItems, moveInMenu } from './MenuItems';
import { useEscapeToClose } from './page/escapeStack';

type Place = { left: number; top: number; bottom: number };

type MenuProps = {
  label: string;
  entries: readonly MenuEntry[];
  head?: ReactNode;
  /** What it belongs to: the box of its button, or the pointer. */
  at: Place;
  /** A press on the button that opened the menu is that button's own matter. */
  opener?: Element | null;
  onClose: () => void;
};

const EDGE = 8;
const GAP = 4;

const place = (menu: HTMLElement, at: Place) => {
  const { width, height } = menu.getBoundingClientRect();
  const fitsBelow = at.bottom + GAP + height <= window.innerHeight - EDGE;
  const top = fitsBelow ? at.bottom + GAP : at.top - GAP - height;
  menu.style.left = `${Math.max(EDGE, Math.min(at.left, window.innerWidth - width - EDGE))}px`;
  menu.style.top = `${Math.max(EDGE, Math.min(top, window.innerHeight - height - EDGE))}px`;
};

/** Open for as long as it is drawn. Lies above everything else. */
export const Menu = ({ label, entries, head, at, opener, onClose }: MenuProps) => {
  const menu = useRef<HTMLDivElement>(null);
  const close = useEffectEvent(onClose);
  useEscapeToClose(true, onClose);
  useFocusReturn(menu);

  useLayoutEffect(() => {
    if (!menu.current) return;
    menu.current.showPopover();
    place(menu.current, at);
  }, [at]);

  useEffect(() => {
    const element = menu.current;
    element?.querySelector<HTMLElement>('.menu__item:not(:disabled)')?.focus();
    const closeNow = () => close();
    const pressed = ({ target }: Event) => {
      if (target instanceof Node && !element?.contains(target) && !opener?.contains(target)) close();
    };
    // Only when its button moves away: a chat that scrolls by itself is no reason.
    const scrolled = ({ target }: Event) => {
      if (opener && target instanceof Node && target.contains(opener)) close();
    };
    document.addEventListener('pointerdown', pressed, { capture: true });
    // Under the pointer it belongs to what the wheel would move.
    const wheeled = ({ target }: Event) => {
      if (!opener && target instanceof Node && !element?.contains(target)) close();
    };
    document.addEventListener('scroll', scrolled, { capture: true });
    document.addEventListener('wheel', wheeled, { capture: true, passive: true });
    window.addEventListener('resize', closeNow);
    window.addEventListener('blur', closeNow);
    return () => {
      document.removeEventListener('pointerdown', pressed, { capture: true });
      document.removeEventListener('scroll', scrolled, { capture: true });
      document.removeEventListener('wheel', wheeled, { capture: true });
      window.removeEventListener('resize', closeNow);
      window.removeEventListener('blur', closeNow);
    };
  }, [opener]);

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

type OpenMenu = { at: Place; opener: Element | null };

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
      setOpen({ at: { left, top, bottom: top }, opener: null });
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
