/*
 * Lays out the fields for a text's words, name and style. It keeps no state: values come from
 * `source`, and each edit leaves through a callback at once.
 */
import '../sources.css';
import { Button, SourceDialogShell, TextArea } from '../../../ui';
import { TEXT_CONTENT_MAX_CHARS, TEXT_NAME_MAX_CHARS, type TextSource } from '../../composition';
import { resolveTextDirection } from '../../drawing';
import { KeptNameField } from '../dialogs/KeptNameField';
import { type StyleEditing, TextStyleFields } from './TextStyleFields';

/**
 * `style` is left out because it arrives inside `source`. `onStyle` and `onSlide` remain and pass
 * through `styling` untouched.
 */
type TextSourceDialogProps = Omit<StyleEditing, 'style'> & {
  source: TextSource;
  onChange: (change: { name: string } | { content: string }) => void;
  onDone: () => void;
  onDismiss: () => void;
};

/**
 * It stays outside the component so that its identity is stable. React calls a ref function again
 * whenever it is a new one, and the cursor would then jump to the end during typing. On unmount it
 * receives null.
 */
const putCursorLast = (area: HTMLTextAreaElement | null) =>
  area?.setSelectionRange(area.value.length, area.value.length);

/**
 * `dir` may hold `auto`, but the alignment needs a definite side, so the direction is resolved
 * from the style and the words.
 */
export const TextSourceDialog = ({ source, onChange, onDone, onDismiss, ...styling }: TextSourceDialogProps) => {
  const { name, content, style } = source;
  return (
    <SourceDialogShell
      title={`Edit ${name}`}
      description="Type it, style it, and watch the canvas."
      className="text-dialog"
      onClose={onDismiss}
      foot={
        <Button kind="main" onClick={onDone}>
          Done
        </Button>
      }
    >
      <TextArea
        ref={putCursorLast}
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
        Every change is on the canvas as you make it. Position, size, rotation and layer order are set on the canvas
        like any other source, and in two-screen mode an edit reaches air on the next Take.
      </p>
    </SourceDialogShell>
  );
};
