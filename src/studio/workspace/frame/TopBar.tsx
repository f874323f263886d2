import { Wordmark } from '../../../look/Wordmark';
import { DrawingTools } from '../../editor';
import { ClipTransport } from '../../media';
import { ScreenModeControl, TransitionControls } from '../../program';
import { RecordButton } from '../../recording';
import { VeroMuteButton } from '../../sound';
import { ScriptButton } from '../../teleprompter';
import { AccountMenu, type AccountMenuProps } from './AccountMenu';
import { AirStatus } from './AirStatus';
import { SceneMenu } from './SceneMenu';
import { useWorkspaceLayoutState } from './useWorkspaceLayout';

/** They rest while the operator arranges panels. */
const DirectorTools = () =>
  !useWorkspaceLayoutState((state) => state.managerOpen) && (
    <>
      <ScriptButton />
      <VeroMuteButton />
      <DrawingTools />
    </>
  );

export const TopBar = (account: AccountMenuProps) => (
  <header className="bar">
    <div className="bar__part bar__start">
      <Wordmark />
      <SceneMenu />
      <ClipTransport />
      <TransitionControls />
    </div>
    <div className="bar__part bar__end">
      <ScreenModeControl />
      <span className="grow" />
      <DirectorTools />
      <RecordButton />
    </div>
    <div className="bar__part bar__air">
      <AirStatus />
      <span className="grow" />
      <AccountMenu {...account} />
    </div>
  </header>
);
