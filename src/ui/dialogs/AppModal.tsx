import { ExternalLink } from 'lucide-react';
import { createContext, useContext, useEffect } from 'react';
import { Button } from '../controls/Button';
import { Checkbox } from '../controls/Checkbox';
import { BrandLogoMark } from '../pictures/Brand';
import { Icon } from '../pictures/Icon';
import { AskDialog } from './Dialog';

export type AppModalProps = {
  open: boolean;
  title: string;
  /** Line breaks are kept. */
  text: string;
  acceptText?: string;
  declineText?: string;
  /** `danger`: accepting cannot be undone. `air`: accepting changes what the audience gets. */
  acceptKind?: 'main' | 'danger' | 'air';
  onConfirm: () => void;
  /** Called for the decline button, the close button, Escape, and a press outside the dialog. */
  onCancel: () => void;
  /** Where closing the dialog decides nothing, this is called in place of `onCancel`, except for the decline button. */
  onClose?: () => void;
  link?: string;
  linkTitle?: string;
  onLink?: () => void;
  /** `system-exit`: for quitting the program. `contextTitle` and `contextText` say what would end with it. */
  variant?: 'default' | 'system-exit';
  contextTitle?: string;
  contextText?: string;
  /** Shows only the accept button. */
  singleAction?: boolean;
  /** Nobody has asked for it, so neither a press beside it nor a key that was meant for something else answers it. */
  comesByItself?: boolean;
  dontShowAgain?: { checked: boolean; onChange: (checked: boolean) => void; label: string };
};

const ACKNOWLEDGED = ['got it', 'ok', 'okay', 'close'];
const plain = (text: string) => text.trim().toLowerCase();

/** True if both buttons mean the same, such as "Got it" and "Close". Then only one is shown. */
export const isAcknowledgement = (acceptText: string, declineText: string, link?: string) =>
  !link && plain(declineText) === 'got it' && ACKNOWLEDGED.includes(plain(acceptText));

/** Shows a question, or removes it (null). */
export type Ask = (question: AppModalProps | null) => void;

const AskedElsewhere = createContext<Ask | undefined>(undefined);
/** For further windows: their questions appear in the main window. */
export const AskedElsewhereProvider = AskedElsewhere.Provider;

const Elsewhere = ({ ask, question }: { ask: Ask; question: AppModalProps }) => {
  // After each render, because the texts and handlers may have changed.
  useEffect(() => ask(question));
  useEffect(() => () => ask(null), [ask]);
  return null;
};

/** Asks the operator a question. */
export const AppModal = (question: AppModalProps) => {
  const ask = useContext(AskedElsewhere);
  if (!question.open) return null;
  return ask ? <Elsewhere ask={ask} question={question} /> : <Question {...question} />;
};

const Question = ({
  title,
  text,
  acceptText = 'Yes',
  declineText = 'No',
  acceptKind = 'main',
  onConfirm,
  onCancel,
  onClose = onCancel,
  link,
  linkTitle,
  onLink,
  variant = 'default',
  contextTitle,
  contextText,
  singleAction = false,
  comesByItself = false,
  dontShowAgain,
}: AppModalProps) => {
  const isExit = variant === 'system-exit';

  const hasDecline = isExit || !singleAction;
  const hasAccept = isExit || singleAction || !isAcknowledgement(acceptText, declineText, link);
  const openLink = () => {
    onLink?.();
    window.open(link, '_blank', 'noopener,noreferrer');
  };

  return (
    <AskDialog
      title={title}
      text={text}
      mark={isExit ? undefined : <BrandLogoMark />}
      closeLabel="Close dialog"
      onClose={onClose}
      staysOnOutsidePress={comesByItself}
      isTopmost
      foot={
        <>
          {hasDecline && (
            <Button data-first-focus={!comesByItself || undefined} onClick={onCancel}>
              {declineText}
            </Button>
          )}
          {hasAccept && (
            <Button
              kind={isExit ? 'danger' : acceptKind}
              data-first-focus={(!hasDecline && !comesByItself) || undefined}
              onClick={onConfirm}
            >
              {acceptText}
            </Button>
          )}
        </>
      }
    >
      {isExit && contextTitle && (
        <div className="dialog__context">
          <p>{contextTitle}</p>
          {contextText && <p className="note">{contextText}</p>}
        </div>
      )}
      {!isExit && link && (
        <button type="button" className="link" onClick={openLink}>
          {linkTitle ?? link}
          <Icon of={ExternalLink} />
        </button>
      )}
      {!isExit && dontShowAgain && (
        <Checkbox label={dontShowAgain.label} isChecked={dontShowAgain.checked} onChange={dontShowAgain.onChange} />
      )}
    </AskDialog>
  );
};
