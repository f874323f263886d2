import { Switch } from '../../../ui';
import { isBuiltInShown } from '../../composition';
import { useStudio } from '../../runtime';
import { useCanvas } from '../../scenes';
import { Watching } from './Watching';

const LABEL = 'Show in the picture';

/** For the panel's bar: a switch that shows the chat in the picture, and the number of viewers. */
export const ChatToolbar = () => {
  const { addSource, removeSource } = useCanvas().actions;
  const isShown = useStudio((state) => isBuiltInShown(state, 'chatBox'));
  return (
    <>
      <span className="chat-shown note">In picture</span>
      <Switch
        label={LABEL}
        data-tip={LABEL}
        isOn={isShown}
        onChange={(isWanted) => (isWanted ? addSource('chatBox') : removeSource('chatBox'))}
      />
      <Watching />
    </>
  );
};
