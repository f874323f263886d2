import { BrandWordmark } from '../../../ui';
import { AccountMenu } from './AccountMenu';
import { AirStatus } from './AirStatus';
import { SceneMenu } from './SceneMenu';

export const TopBar = ({ onLogout }: { onLogout: () => void }) => (
  <header className="bar">
    <div className="bar__part bar__start">
      <BrandWordmark />
      <SceneMenu />
    </div>
    <div className="bar__part bar__end" />
    <div className="bar__part bar__air">
      <AirStatus />
      <span className="grow" />
      <AccountMenu onLogout={onLogout} />
    </div>
  </header>
);
