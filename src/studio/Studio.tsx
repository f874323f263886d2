import { useEffect } from 'react';
import { onStudioRequest } from '../config/windowEvents';
import type { GivenSession } from '../features/auth/session/operatorSession';
import type { StudioSession } from '../features/auth/session/studioSession';
import { Wordmark } from '../look/Wordmark';
import { Button } from '../ui';

export type StudioProps = {
  session: StudioSession;
  onLogout: () => void;
  onSessionUpdate: (session: GivenSession) => void;
};

/** Where the Studio will be. */
export const Studio = ({ session, onLogout }: StudioProps) => {
  useEffect(() => onStudioRequest('varnelo:open-exit', () => window.varnelo?.app?.confirmClose?.()), []);

  return (
    <div className="app">
      <header className="bar">
        <Wordmark />
        <span className="grow" />
        <Button kind="quiet" onClick={onLogout}>
          Log out
        </Button>
      </header>
      <main className="empty grow">
        <h1 className="dialog__title">{session.user.name}</h1>
        <p className="note">{session.user.email}</p>
      </main>
    </div>
  );
};
