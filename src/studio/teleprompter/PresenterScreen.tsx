import { EmptyState } from '../../ui';
import { useStore } from '../runtime';
import { activeScriptOf, useTeleprompter } from './createTeleprompter';
import { ReadingView } from './reading/ReadingView';
import { themeOf } from './settings';

/** Only the script, for the speaker in front of the camera. All controls stay with the operator. */
export const PresenterScreen = () => {
  const teleprompter = useTeleprompter();
  const script = useStore(teleprompter.state, activeScriptOf);
  const theme = useStore(teleprompter.state, ({ settings }) => settings.theme);
  if (script?.text.trim()) return <ReadingView isPresenter label={script.name} />;
  const { text: color, background } = themeOf(theme);
  return (
    <div className="presenter-empty" style={{ color, background }}>
      <EmptyState title="No script loaded" text="Write or choose a script in Studio and it will appear here." />
    </div>
  );
};
