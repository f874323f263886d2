/*
 * Lays out the top bar in three parts and chooses the controls that suit the present mode. The
 * components read the state through selectors and keep none themselves; the account menu's props
 * come from the shell and are passed on unchanged. In a webinar the room's status takes the place
 * of the screen mode control, and the buttons for recording and joining are left out.
 */
import { Wordmark } from '../../../look/Wordmark';
import { JoinButton } from '../../contributor';
import { DrawingTools } from '../../editor';
import { ClipTransport } from '../../media';
import { ScreenModeControl, TransitionControls } from '../../program';
import { RecordButton } from '../../recording';
import { isInAnothersShow, useStudio } from '../../runtime';
import { VeroMuteButton } from '../../sound';
import { ScriptButton } from '../../teleprompter';
import { ModeSwitch, RoomStatus } from '../../webinar';
import { AccountMenu, type AccountMenuProps } from './AccountMenu';
import { AirStatus, Announcements } from './AirStatus';
import { isWebinarShown } from './isWebinarShown';
import { SceneMenu } from './SceneMenu';
import { useWorkspaceLayoutState } from './useWorkspaceLayout';

/** Who arranges panels, or is a guest in another show, needs none but the key that mutes Vero. */
const DirectorTools = () => {
  const hasDock = !useStudio(isWebinarShown);
  // The manager can still be marked open while a webinar covers the dock; `hasDock` then keeps the
  // tools in the bar. The hook must stay to the left of `&&`: on the right it would be skipped in
  // a webinar, and React needs the same hooks in every render.
  const isArranging = useWorkspaceLayoutState((state) => state.managerOpen) && hasDock;
  const isAway = useStudio(isInAnothersShow);
  const hasTools = !isArranging && !isAway;
  return (
    <>
      {hasTools && <ScriptButton />}
      <VeroMuteButton />
      {hasTools && <DrawingTools />}
    </>
  );
};

/** In a webinar there is only one screen, and recording starts from its own buttons below the stage. */
export const TopBar = (account: AccountMenuProps) => {
  const isWebinar = useStudio(isWebinarShown);
  return (
    <header className="bar">
      <div className="bar__part bar__start">
        <Wordmark />
        <ModeSwitch />
        <SceneMenu />
        <ClipTransport />
        <TransitionControls />
      </div>
      <div className="bar__part bar__end">
        {isWebinar ? <RoomStatus /> : <ScreenModeControl />}
        <span className="grow" />
        <DirectorTools />
        {!isWebinar && <RecordButton />}
      </div>
      <div className="bar__part bar__air">
        <AirStatus />
        <Announcements />
        <span className="grow" />
        {!isWebinar && <JoinButton />}
        <AccountMenu {...account} />
      </div>
    </header>
  );
};
