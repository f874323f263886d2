/*
 * Shows a panel of controls in a portal on `document.body`, placed at the element that opened it.
 * The opener held in `usePopover` is the whole state: an element means open, null means closed.
 * Escape, a press outside and the content's own `close` all end in setting it to null, which
 * unmounts the panel.
 */
import { type MouseEvent, type ReactNode, useEffect, useRef, useState } from 'react';
import { createPortal } from 'react-dom';
import { classes } from '../classes';
import { useFloating } from './floating';

type PopoverProps = {
  label: string;
  opener: Element;
  onClose: () => void;
  className?: string;
  children: ReactNode;
};

const OpenPopover = ({ label, opener, onClose, className, children }: PopoverProps) => {
  const element = useRef<HTMLDivElement>(null);
  // Measured once and kept, because `useFloating` places the panel again whenever `at` is a new
  // object.
  const [at] = useState(() => opener.getBoundingClientRect());
  useFloating(element, { at, opener, onClose });
  // Runs after the layout effect in `useFloating` has shown the panel, since a hidden field cannot
  // take the focus.
  useEffect(() => {
    const { current } = element;
    if (!current?.contains(document.activeElement)) current?.querySelector<HTMLElement>('input, button')?.focus();
  }, []);
  return createPortal(
    <div
      ref={element}
      className={classes('menu', 'popover', className)}
      popover="manual"
      role="dialog"
      aria-label={label}
      tabIndex={-1}
    >
      {children}
    </div>,
    document.body,
  );
};

/**
 * A small panel of controls that opens at a button. Give the button `buttonProps` and render `popover` beside it.
 * `openAt` opens it at another element.
 */
export const usePopover = (label: string, content: (close: () => void) => ReactNode, className?: string) => {
  const [opener, openAt] = useState<Element | null>(null);
  const close = () => openAt(null);
  return {
    buttonProps: {
      'aria-haspopup': 'dialog',
      'aria-expanded': opener !== null,
      onClick: ({ currentTarget }: MouseEvent) => openAt(opener ? null : currentTarget),
    } as const,
    openAt,
    popover: opener && (
      <OpenPopover label={label} opener={opener} onClose={close} className={className}>
        {content(close)}
      </OpenPopover>
    ),
  };
};
