/*
 * Offers one switch for the chat box and shows the audience beside it. The switch reads both the
 * picture on air and the scenes, and hands the wanted state to the chat's showInPicture.
 */
import { useStore } from '../../../store';
import { Switch } from '../../../ui';
import { isBuiltInShown } from '../../composition';
import { useProgram } from '../../program';
import { useStudio } from '../../runtime';
import { isChatInScenes } from '../../scenes';
import { useChat } from '../createChat';
import { Watching } from './Watching';

const LABEL = 'Show in the picture';

/** For the panel's bar: a switch that shows the chat in the picture, and the number of viewers. */
export const ChatToolbar = () => {
  // Either place is enough to show the switch as on, so a chat box left in just one of them can
  // still be switched off.
  const isOnVero = useStore(useProgram().onAir, ({ composition }) => isBuiltInShown(composition, 'chatBox'));
  const isInScenes = useStudio(isChatInScenes);
  return (
    <>
      <span className="chat-shown note">In picture</span>
      <Switch
        label={LABEL}
        data-tip="Shows the chat in every scene. Switched off, it leaves Vero at once."
        isOn={isOnVero || isInScenes}
        onChange={useChat().actions.showInPicture}
      />
      <Watching />
    </>
  );
};
