/*
 * Shows the draft in two fields, with its length and the buttons to delete or save it. The
 * component keeps no copy of the text: each change goes through `typeScript` to the teleprompter
 * and is expected back as the `draft` prop. Saving passes on the draft of the latest render.
 */
import { Button, TextArea, TextField } from '../../../ui';
import { useStore } from '../../runtime';
import { useTeleprompter } from '../createTeleprompter';
import { countWords, type Draft, readingTime } from '../scripts';

type Props = { draft: Draft; onDelete: () => void };

/**
 * A draft without a name starts with the focus in the name field, any other in the text.
 */
export const ScriptEditor = ({ draft, onDelete }: Props) => {
  const { state, typeScript, saveScript } = useTeleprompter();
  // Passed on unresolved, because the `dir` attribute of HTML knows `auto` as well as `ltr` and
  // `rtl`.
  const direction = useStore(state, ({ settings }) => settings.direction);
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
          onChange={(name) => typeScript({ name })}
        />
        <TextArea
          label="Script text"
          hideLabel
          placeholder="Type or paste the script. It can be edited while you are live."
          autoFocus={draft.name !== ''}
          dir={direction}
          value={draft.text}
          onChange={(text) => typeScript({ text })}
        />
      </div>
      <footer className="prompter__save">
        <span className="legend grow">
          {words} {words === 1 ? 'word' : 'words'} · about {readingTime(words)} to read
        </span>
        <Button kind="danger" onClick={onDelete}>
          Delete
        </Button>
        <Button kind="main" onClick={() => saveScript(draft)}>
          Save
        </Button>
      </footer>
    </>
  );
};
