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
  /** Its line breaks show as line breaks. */
  text: string;
  acceptText?: string | undefined;
  declineText?: string | undefined;
  /** What accepting does: `danger` cannot be undone, `air` changes what the audience gets. */
  acceptKind?: 'main' | 'danger' | 'air';
  onConfirm: () => void;
  /** Decline, the close control, Escape, and a press beside the dialog. */
  onCancel: () => void;
  link?: string | undefined;
  linkTitle?: string | undefined;
  onLink?: (() => void) | undefined;
  /** `system-exit` is for leaving the application: it can say what would end with it. */
  variant?: 'default' | 'system-exit';
  contextTitle?: string | undefined;
  contextText?: string | undefined;
  /** Only the accept button. */
  singleAction?: boolean;
  dontShowAgain?: { checked: boolean; onChange: (checked: boolean) => void; label: string } | undefined;
};

const ACKNOWLEDGED = ['got it', 'ok', 'okay', 'close'];
const plain = (text: string) => text.trim().toLowerCase();

/** Two buttons that say the same are one. */
export const isAcknowledgement = (acceptText: string, declineText: string, link?: string) =>
  !link && plain(declineText) === 'got it' && ACKNOWLEDGED.includes(plain(acceptText));

/** Asks a question, or takes it back. */
export type Ask = (question: AppModalProps | null) => void;

const AskedElsewhere = createContext<Ask | undefined>(undefined);
/** For a window beside the main one: what its content asks stands in the main one. */
export const AskedElsewhereProvider = AskedElsewhere.Provider;

const Elsewhere = ({ ask, question }: { ask: Ask; question: AppModalProps }) => {
  // After each render, which may have changed what it says or does.
  useEffect(() => ask(question));
  useEffect(() => () => ask(null), [ask]);
  return null;
};

/** The Studio's one question to the operator. */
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
  link,
  linkTitle,
  onLink,
  variant = 'default',
  contextTitle,
  contextText,
  singleAction = false,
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
      onClose={onCancel}
      isTopmost
      foot={
        <>
          {hasDecline && (
            <Button data-first-focus onClick={onCancel}>
              {declineText}
            </Button>
          )}
          {hasAccept && (
            <Button
              kind={isExit ? 'danger' : acceptKind}
              data-first-focus={!hasDecline || undefined}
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
