import '../sources.css';
import { Button, SourceDialogShell, TextArea } from '../../../ui';
import { TEXT_CONTENT_MAX_CHARS, TEXT_NAME_MAX_CHARS, type TextSource } from '../../composition';
import { resolveTextDirection } from '../../drawing';
import { KeptNameField } from '../dialogs/KeptNameField';
import { type StyleEditing, TextStyleFields } from './TextStyleFields';

type TextSourceDialogProps = Omit<StyleEditing, 'style'> & {
  source: TextSource;
  /** An existing text has been changed. */
  hasChanges: boolean;
  onChange: (change: { name: string } | { content: string }) => void;
  onDone: () => void;
  onDismiss: () => void;
};

export const TextSourceDialog = ({
  source,
  hasChanges,
  onChange,
  onDone,
  onDismiss,
  ...styling
}: TextSourceDialogProps) => {
  const { name, content, style } = source;
  return (
    <SourceDialogShell
      title={`Edit ${name}`}
      description="Type it, style it, and watch the canvas."
      className="text-dialog"
      onClose={onDismiss}
      foot={
        <Button kind="main" onClick={onDone}>
          {hasChanges ? 'Save' : 'Done'}
        </Button>
      }
    >
      <TextArea
        label="Text"
        className="text-dialog__words"
        data-first-focus
        rows={4}
        maxLength={TEXT_CONTENT_MAX_CHARS}
        placeholder="Type here. Enter starts a new line."
        dir={style.direction}
        style={{ textAlign: resolveTextDirection(style, content) === 'rtl' ? 'right' : 'left' }}
        value={content}
        onChange={(text) => onChange({ content: text })}
      />
      <KeptNameField name={name} maxLength={TEXT_NAME_MAX_CHARS} onChange={(text) => onChange({ name: text })} />
      <TextStyleFields style={style} {...styling} />
      <p className="note">
        Every change is on the canvas as you make it - there is nothing to save. Position, size, rotation and layer
        order are set on the canvas like any other source, and in two-screen mode an edit reaches air on the next Take.
      </p>
    </SourceDialogShell>
  );
};
