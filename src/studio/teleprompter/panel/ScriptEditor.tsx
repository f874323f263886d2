import { Button, TextArea, TextField } from '../../../ui';
import { useStore } from '../../runtime';
import { useTeleprompter } from '../createTeleprompter';
import { countWords, LONGEST_TEXT, readingTime } from '../scripts';

export type Draft = { name: string; text: string };

type Props = { draft: Draft; onChange: (draft: Draft) => void; onDelete: (() => void) | undefined; onSave: () => void };

export const ScriptEditor = ({ draft, onChange, onDelete, onSave }: Props) => {
  const direction = useStore(useTeleprompter().state, ({ settings }) => settings.direction);
  const words = countWords(draft.text);
  return (
    <>
      <div className="prompter__editor">
        <TextField
          label="Script name"
          hideLabel
          placeholder="Script name"
          autoFocus={!draft.name}
          value={draft.name}
          onChange={(name) => onChange({ ...draft, name })}
        />
        <TextArea
          label="Script text"
          hideLabel
          placeholder="Type or paste the script. It can be edited while you are live."
          autoFocus={draft.name !== ''}
          maxLength={LONGEST_TEXT}
          dir={direction}
          value={draft.text}
          onChange={(text) => onChange({ ...draft, text })}
        />
      </div>
      <footer className="prompter__save">
        <span className="legend grow">
          {words} words · about {readingTime(words)} to read
        </span>
        {onDelete && (
          <Button kind="danger" onClick={onDelete}>
            Delete
          </Button>
        )}
        <Button kind="main" onClick={onSave}>
          Save
        </Button>
      </footer>
    </>
  );
};
