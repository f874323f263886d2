/*
 * Decides what a tab shows: the app, a waiting screen while the tab's role is being checked, or a
 * dialog when another tab holds the Studio. The hook keeps one guard and subscribes to it, so a
 * change of its state renders the choice again.
 */
import { useState, useSyncExternalStore } from 'react';
import { App } from './App';
import { type StudioTabState, singleStudioTab } from './config/singleStudioTab';
import { detectStudioRuntime } from './config/studioRuntime';
import { SessionRestoringScreen } from './features/auth/screens/StudioPreparingScreen';
import { Button, DialogFrame, Lamp } from './ui';

/**
 * One constant object, because `useSyncExternalStore` compares snapshots by identity. A new object
 * from each call would make React render again and again.
 */
const ONLY_WINDOW: StudioTabState = { role: 'active', otherVero: false };
const hearNothing = () => () => {};

const useStudioTab = () => {
  // The initialiser keeps one guard for the life of the component. Without a guard, the fallbacks
  // below make this tab the active one.
  const [guard] = useState(() => singleStudioTab(detectStudioRuntime() === 'web'));
  return useSyncExternalStore(guard?.subscribe ?? hearNothing, guard?.state ?? (() => ONLY_WINDOW));
};

type StudioOpenElsewhereProps = { otherVero: boolean; onUseHere: () => void };

const StudioOpenElsewhere = ({ otherVero, onUseHere }: StudioOpenElsewhereProps) => (
  <DialogFrame role="alertdialog" className="dialog--ask elsewhere" labelledBy="elsewhere">
    <header className="dialog__head">
      {otherVero && (
        <>
          <Lamp tally="air" />
          <h2 className="dialog__title">You're live in another tab</h2>
        </>
      )}
    </header>
    <p className="dialog__body" id="elsewhere">
      {otherVero
        ? "VarNelo Studio can't be opened here until that broadcast ends. Once it ends, click Use here."
        : 'VarNelo Studio is open in another tab. Click Use here to use it in this tab.'}
    </p>
    <footer className="dialog__foot">
      <Button kind="main" disabled={otherVero} data-first-focus onClick={onUseHere}>
        Use here
      </Button>
    </footer>
  </DialogFrame>
);

/** In a browser, only one tab at a time can use the Studio. */
export const OneStudioTab = () => {
  const state = useStudioTab();
  if (state.role === 'checking') return <SessionRestoringScreen />;
  // "Use here" reloads the page, because its preferences are older than those of the other tab.
  if (state.role === 'elsewhere')
    return <StudioOpenElsewhere otherVero={state.otherVero} onUseHere={() => location.reload()} />;
  // `App` mounts only after the other two roles are ruled out, so none of its code runs in a tab
  // that must wait.
  return <App />;
};
