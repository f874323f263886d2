import { ChevronLeft, X } from 'lucide-react';
import { type ComponentProps, type MouseEvent, type PointerEvent, type ReactNode, useId, useRef } from 'react';
import { createPortal } from 'react-dom';
import { classes } from '../classes';
import { IconButton } from '../controls/IconButton';
import { useEscapeToClose } from '../page/escapeStack';
import { useModalFocus } from '../page/modalFocus';

/** For dialogs that must lie above the dock, its floating panels and every other layer. */
export const topDialogZIndex = 2_000_000;

type DialogFrameProps = Omit<ComponentProps<'div'>, 'role' | 'ref' | 'tabIndex'> & {
  /** The id of its title, which names it. */
  labelledBy: string;
  describedBy?: string | undefined;
  /** `alertdialog`: a question that something waits for. */
  role?: 'dialog' | 'alertdialog';
  /** Escape and a press beside the dialog. Left out while it must stay: then neither reaches what lies below. */
  onClose?: (() => void) | undefined;
  /** For a dialog that would lose something: only its own buttons and Escape close it. */
  staysOnOutsidePress?: boolean;
  /** Above everything, see `topDialogZIndex`. */
  isTopmost?: boolean | undefined;
};

/** What every dialog shares: it dims the desk, holds the focus, closes by Escape, and goes where its header is dragged. */
export const DialogFrame = ({
  labelledBy,
  describedBy,
  role = 'dialog',
  onClose,
  staysOnOutsidePress = false,
  isTopmost = false,
  className,
  children,
  ...rest
}: DialogFrameProps) => {
  const dialog = useRef<HTMLDivElement>(null);
  const startedBeside = useRef(false);
  useEscapeToClose(true, () => onClose?.());
  useModalFocus(dialog);

  // A press counts where it starts, but closes when it ends: otherwise its click would reach what lies below.
  const notePress = (event: PointerEvent) => {
    startedBeside.current = event.target === event.currentTarget;
  };
  const closeBeside = (event: MouseEvent) => {
    // The second press of a double click was meant for what the first one has replaced by this dialog.
    if (event.detail > 1 || event.target !== event.currentTarget) return;
    if (startedBeside.current && !staysOnOutsidePress) onClose?.();
  };

  return createPortal(
    // biome-ignore lint/a11y/noStaticElementInteractions: the keyboard closes by Escape.
    // biome-ignore lint/a11y/useKeyWithClickEvents: the keyboard closes by Escape.
    <div
      className={classes('scrim', isTopmost && 'varnelo-modal-topmost')}
      style={isTopmost ? { zIndex: topDialogZIndex } : undefined}
      onPointerDown={notePress}
      onClick={closeBeside}
    >
      {/* biome-ignore lint/a11y/useAriaPropsSupportedByRole: both roles support it. */}
      <div
        {...rest}
        ref={dialog}
        className={classes('dialog', className)}
        role={role}
        aria-modal
        aria-labelledby={labelledBy}
        aria-describedby={describedBy}
        tabIndex={-1}
      >
        {children}
      </div>
    </div>,
    document.body,
  );
};

type DialogHeadProps = Omit<ComponentProps<'header'>, 'title' | 'children'> & {
  id: string;
  /** Before the title: a `BackButton` on a page of the dialog, or a mark. */
  start?: ReactNode;
  title: ReactNode;
  note?: ReactNode;
  /** Beside the way out. */
  keys?: ReactNode;
  closeLabel?: string | undefined;
  onClose?: (() => void) | undefined;
};

/** From a page of a dialog to the one before. */
export const BackButton = (button: Pick<ComponentProps<typeof IconButton>, 'label' | 'onClick'>) => (
  <IconButton {...button} icon={ChevronLeft} size="l" />
);

/** Title, what it is for, and the way out. */
export const DialogHead = ({
  id,
  start,
  title,
  note,
  keys,
  closeLabel = 'Close',
  onClose,
  ...header
}: DialogHeadProps) => (
  <header className="dialog__head" {...header}>
    {start}
    <div className="grow">
      <h2 className="dialog__title" id={id}>
        {title}
      </h2>
      {note && <p className="note">{note}</p>}
    </div>
    {keys}
    <IconButton icon={X} size="l" label={closeLabel} disabled={!onClose} onClick={onClose} />
  </header>
);

type DialogProps = Omit<DialogFrameProps, 'labelledBy' | 'describedBy' | 'role' | 'title'> & {
  title: ReactNode;
  headStart?: ReactNode;
  note?: ReactNode;
  closeLabel?: string;
  /** From edge to edge between head and body, as the picture of a camera. */
  picture?: ReactNode;
  /** Its answers, the main one last. */
  foot?: ReactNode;
  bodyClassName?: string;
};

/** A dialog is drawn while it is open: `{isOpen && <Dialog …/>}`. */
export const Dialog = ({
  title,
  headStart,
  note,
  closeLabel,
  picture,
  foot,
  bodyClassName,
  children,
  ...frame
}: DialogProps) => {
  const titleId = useId();
  return (
    <DialogFrame {...frame} labelledBy={titleId}>
      <DialogHead
        id={titleId}
        start={headStart}
        title={title}
        note={note}
        closeLabel={closeLabel}
        onClose={frame.onClose}
      />
      {picture}
      <div className={classes('dialog__body scroll', bodyClassName)}>{children}</div>
      {foot && <footer className="dialog__foot">{foot}</footer>}
    </DialogFrame>
  );
};

type AskDialogProps = {
  title: ReactNode;
  /** What happens then. */
  text: ReactNode;
  onClose?: (() => void) | undefined;
  /** Shows a way out in the corner beside the answers. */
  closeLabel?: string;
  isTopmost?: boolean;
  /** Before the title. */
  mark?: ReactNode;
  /** The answers. The harmless one stands first and gets `data-first-focus`. */
  foot: ReactNode;
  /** More than the text: a link, a box to tick. */
  children?: ReactNode;
};

/** Before something ends, or is lost. */
export const AskDialog = ({ title, text, onClose, closeLabel, isTopmost, mark, foot, children }: AskDialogProps) => {
  const id = useId();
  return (
    <DialogFrame
      role="alertdialog"
      className="dialog--ask"
      labelledBy={`${id}-title`}
      describedBy={`${id}-text`}
      onClose={onClose}
      isTopmost={isTopmost}
    >
      <header className="dialog__head">
        {mark}
        <h2 className="dialog__title grow" id={`${id}-title`}>
          {title}
        </h2>
        {closeLabel && <IconButton icon={X} size="l" label={closeLabel} data-tip="Close" onClick={onClose} />}
      </header>
      <div className="dialog__body">
        <p className="dialog__text" id={`${id}-text`}>
          {text}
        </p>
        {children}
      </div>
      <footer className="dialog__foot">{foot}</footer>
    </DialogFrame>
  );
};
