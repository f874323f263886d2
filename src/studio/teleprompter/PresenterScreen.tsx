import { useEffect, useState } from 'react';
import { EmptyState } from '../../ui';
import { useStore } from '../runtime';
import { activeScriptOf, type Teleprompter, useTeleprompter } from './createTeleprompter';
import { createLastReading, keepReading } from './lastReading';
import { ReadingView } from './reading/ReadingView';
import { themeOf } from './settings';

const Screen = ({ teleprompter }: { teleprompter: Teleprompter }) => {
  const script = useStore(teleprompter.state, activeScriptOf);
  const theme = useStore(teleprompter.state, ({ settings }) => settings.theme);
  if (script?.text.trim()) return <ReadingView isPresenter teleprompter={teleprompter} label={script.name} />;
  const { text: color, background } = themeOf(theme);
  return (
    <div className="presenter-empty" style={{ color, background }}>
      <EmptyState title="No script loaded" text="Write or choose a script in Studio and it will appear here." />
    </div>
  );
};

/** Only the script, for the speaker in front of the camera. All controls stay with the operator. */
export const PresenterScreen = () => {
  const teleprompter = useTeleprompter();
  useEffect(() => keepReading(teleprompter, sessionStorage), [teleprompter]);
  return <Screen teleprompter={teleprompter} />;
};

/** What this window showed last, for the time in which it has no Studio. */
export const LastPresenterScreen = () => {
  const [teleprompter] = useState(() => createLastReading(sessionStorage));
  return <Screen teleprompter={teleprompter} />;
};
