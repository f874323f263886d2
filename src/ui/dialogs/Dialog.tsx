import { ChevronLeft, X } from 'lucide-react';
import { type ComponentProps, type MouseEvent, type PointerEvent, type ReactNode, useId, useRef } from 'react';
import { createPortal } from 'react-dom';
import { classes } from '../classes';
import { IconButton } from '../controls/IconButton';
import { useEscapeToClose } from '../page/escapeStack';
import { useModalFocus } from '../page/modalFocus';

/** For dialogs above the dock, its floating panels and every other layer. */
export const topDialogZIndex = 2_000_000;

type DialogFrameProps = Omit<ComponentProps<'div'>, 'role' | 'ref' | 'tabIndex'> & {
  /** The id of the element with the dialog's title. */
  labelledBy: string;
  describedBy?: string;
  /** `alertdialog`: a question that has to be answered first. */
  role?: 'dialog' | 'alertdialog';
  /** Called for Escape and for a press outside the dialog. Without it, the dialog stays open. */
  onClose?: () => void;
  /** A press outside does not close the dialog. For dialogs with unsaved text. */
  staysOnOutsidePress?: boolean;
  /** Puts the dialog above every other layer, see `topDialogZIndex`. */
  isTopmost?: boolean;
};

/** The base of every dialog: dims the page, keeps the focus, closes on Escape, and can be dragged by its header. */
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

  // A press outside closes the dialog only when it ends. Otherwise its click would reach the page below.
  const notePress = (event: PointerEvent) => {
    startedBeside.current = event.target === event.currentTarget;
  };
  const closeBeside = (event: MouseEvent) => {
    // If a double click opened this dialog, its second press must not close it.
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
  /** Before the title: a `BackButton` or a logo. */
  start?: ReactNode;
  title: ReactNode;
  note?: ReactNode;
  /** Controls beside the close button. */
  keys?: ReactNode;
  closeLabel?: string;
  onClose?: () => void;
};

/** Leads back to the previous page of a dialog. */
export const BackButton = (button: Pick<ComponentProps<typeof IconButton>, 'label' | 'onClick'>) => (
  <IconButton {...button} icon={ChevronLeft} size="l" />
);

/** The title, a short note, and the close button. */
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
  /** A picture between head and body, as wide as the dialog. */
  picture?: ReactNode;
  /** The buttons, with the main one last. */
  foot?: ReactNode;
  bodyClassName?: string;
};

/** Render it only while it is open: `{isOpen && <Dialog …/>}`. */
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
  /** Says what the answer will do. */
  text: ReactNode;
  onClose?: () => void;
  /** Shows a close button with this label. */
  closeLabel?: string;
  isTopmost?: boolean;
  staysOnOutsidePress?: boolean;
  /** Before the title. */
  mark?: ReactNode;
  /** The buttons. The harmless one comes first and has `data-first-focus`. */
  foot: ReactNode;
  /** Content below the text, such as a link or a checkbox. */
  children?: ReactNode;
};

/** A question before something ends or is lost. */
export const AskDialog = ({
  title,
  text,
  onClose,
  closeLabel,
  isTopmost,
  staysOnOutsidePress,
  mark,
  foot,
  children,
}: AskDialogProps) => {
  const id = useId();
  return (
    <DialogFrame
      role="alertdialog"
      className="dialog--ask"
      labelledBy={`${id}-title`}
      describedBy={`${id}-text`}
      onClose={onClose}
      isTopmost={isTopmost}
      staysOnOutsidePress={staysOnOutsidePress}
    >
      <header className="dialog__head">
        {mark}
        <h2 className="dialog__title grow" id={`${id}-title`}>
          {title}
        </h2>
        {closeLabel && <IconButton icon={X} size="l" label={closeLabel} data-tip="Close" onClick={onClose} />}
      </header>
      <div className="dialog__body scroll">
        <p className="dialog__text" id={`${id}-text`}>
          {text}
        </p>
        {children}
      </div>
      <footer className="dialog__foot">{foot}</footer>
    </DialogFrame>
  );
};
