import { type KeyboardEvent, useState } from 'react';
import { TextField } from '../../../ui';
import { useNotices, useStudioStore } from '../../runtime';
import { useCanvas } from '../../scenes';
import { sceneNameRefusal } from './sceneList';

type Props = { id: string; name: string; onEnd: (by: 'key' | 'leaving') => void };

/** Saves the name on Enter and when the field loses the focus. A refused name stays in the field, to be corrected. */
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
    // Otherwise the same key would also close a layer, or press the button that gets the focus.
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
