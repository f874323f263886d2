import { type KeyboardEvent, useState } from 'react';
import { TextField } from '../../../ui';
import { useNotices, useStudioStore } from '../../runtime';
import { useCanvas } from '../../scenes';
import { sceneNameRefusal } from './sceneList';

type Props = { id: string; name: string; onEnd: (by: 'key' | 'leaving') => void };

/** Enter and leaving the field save the name. A name that is refused stays in the field, to be mended. */
export const SceneNameField = ({ id, name, onEnd }: Props) => {
  const store = useStudioStore();
  const { renameScene } = useCanvas().actions;
  const { showNoticeModal } = useNotices().actions;
  const [typed, setTyped] = useState(name);

  const commit = (by: 'key' | 'leaving') => {
    const refusal = sceneNameRefusal(store.getState().scenes, id, typed);
    if (refusal) return showNoticeModal(refusal);
    renameScene(id, typed);
    onEnd(by);
  };
  const press = (event: KeyboardEvent) => {
    if (event.nativeEvent.isComposing || (event.key !== 'Enter' && event.key !== 'Escape')) return;
    // The same press must neither close a layer nor press the button that gets the focus next.
    event.preventDefault();
    if (event.key === 'Enter') commit('key');
    else onEnd('key');
  };

  return (
    <TextField
      label="Scene name"
      hideLabel
      className="grow"
      autoFocus
      maxLength={80}
      aria-invalid={typed.trim() === '' || undefined}
      value={typed}
      onChange={setTyped}
      onFocus={({ currentTarget }) => currentTarget.select()}
      onKeyDown={press}
      onBlur={() => commit('leaving')}
    />
  );
};
