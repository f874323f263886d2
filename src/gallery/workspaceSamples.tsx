import { useEffect, useState } from 'react';
import { createSessionTokenManager } from '../features/auth/session/sessionTokenManager';
import { normalizeVarNeloUser } from '../features/auth/session/studioSession';
import { createStudioRuntime, type StudioRuntime } from '../studio/createStudioRuntime';
import { StudioRuntimeProvider } from '../studio/runtime';
import { StudioShell, StudioUiProvider } from '../studio/workspace';

const nothing = () => {};

const SCENES = ['Opening', 'Interview', 'Harbour film', 'Questions', 'Closing'];

/** The real runtime without a host and without a service, in a production that begins anew each time. */
export const createProduction = (): StudioRuntime => {
  localStorage.clear();
  const runtime = createStudioRuntime({
    session: { token: '', user: normalizeVarNeloUser({ _id: 'ines', nickname: 'ines', fullName: 'Ines Moreau' }) },
    bridge: {},
    tokens: createSessionTokenManager({ refresh: async () => ({ ok: false }) }),
    onAuthInvalid: nothing,
    onSessionUpdate: nothing,
  });
  const { actions, store } = runtime;
  for (const name of SCENES) actions.createScene(name);
  actions.setActiveScene(store.getState().scenes[0]?.id ?? '');
  actions.addTextSource({ name: 'Title', content: 'Harbour Nights' });
  actions.takeProgram('cut');
  actions.setActiveScene(store.getState().scenes[2]?.id ?? '');
  actions.addTextSource({ name: 'Guest name', content: 'Tomas Reyne' });
  return runtime;
};

const Shell = ({ isManagerOpen }: { isManagerOpen: boolean }) => {
  const [runtime, setRuntime] = useState<StudioRuntime>();
  useEffect(() => {
    const created = createProduction();
    created.workspaceLayout.saveUserPreset('Harbour Nights');
    created.workspaceLayout.setManagerOpen(isManagerOpen);
    setRuntime(created);
    return created.dispose;
  }, [isManagerOpen]);
  if (!runtime) return null;
  return (
    <StudioRuntimeProvider runtime={runtime}>
      <StudioUiProvider>
        <StudioShell onLogout={nothing} />
      </StudioUiProvider>
    </StudioRuntimeProvider>
  );
};

export const Studio = () => <Shell isManagerOpen={false} />;
export const WorkspaceManager = () => <Shell isManagerOpen />;
