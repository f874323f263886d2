/*
 * Runs the real studio interface on an invented production, with an empty bridge and a session
 * that cannot be refreshed. A hook creates the runtime after mounting, lets the caller prepare it,
 * hands it out for rendering and disposes of it on unmount. The shell component draws the complete
 * studio around such a runtime, and the samples differ mainly in what their prepare function opens
 * or stores. The hook and the shell are exported for other samples too.
 */
import { type ReactNode, useEffect, useEffectEvent, useState } from 'react';
import type { StudioWindowDescriptor } from '../../bridge/app/studioWindows';
import { createSessionTokenManager } from '../features/auth/session/sessionTokenManager';
import { normalizeVarNeloUser } from '../features/auth/session/studioSession';
import { createStudioRuntime, type RunningStudio } from '../studio/createStudioRuntime';
import { useProgram } from '../studio/program';
import { StudioRuntimeProvider } from '../studio/runtime';
import { useCanvas } from '../studio/scenes';
import { StudioUiProvider } from '../studio/selection';
import { useTeleprompter } from '../studio/teleprompter';
import { StudioShell, useStudioWindows, useWorkspaceLayout } from '../studio/workspace';
import { StudioWindowsManager } from '../studio/workspace/windows/manager/StudioWindowsManager';

const nothing = () => {};

const SCENES = ['Opening', 'Interview', 'Harbour film', 'Questions', 'Closing'];
/**
 * Matched to the scenes by position, in minutes. There is one fewer than there are scenes, so the
 * last scene gets NaN as its duration, while 4.5 becomes 270 seconds.
 */
const MINUTES = [2, 15, 4.5, 10];

/** The real runtime with a new production, but without a host and a service. */
const createProduction = (): RunningStudio => {
  // Empties the storage of the whole origin before the runtime is created, so that nothing saved
  // by an earlier sample carries over. Anything else the page had stored there is lost too.
  localStorage.clear();
  const runtime = createStudioRuntime({
    session: { token: '', user: normalizeVarNeloUser({ _id: 'ines', nickname: 'ines', fullName: 'Ines Moreau' }) },
    bridge: {},
    tokens: createSessionTokenManager({ refresh: async () => ({ ok: false }) }),
    onAuthInvalid: nothing,
    onSessionUpdate: nothing,
  });
  const { store } = runtime;
  const canvas = useCanvas.of(runtime).actions;
  for (const name of SCENES) canvas.createScene(name);
  for (const [index, { id }] of store.getState().scenes.entries())
    canvas.setSceneDuration(id, (MINUTES[index] ?? Number.NaN) * 60);
  // The order of these steps makes the program and the edited scene differ. The title is added and
  // the program taken while the first scene is active; then the third scene becomes active and
  // gets the guest name, with no further take.
  canvas.setActiveScene(store.getState().scenes[0]?.id ?? '');
  canvas.addTextSource({ name: 'Title', content: 'Harbour Nights' });
  useProgram.of(runtime).actions.takeProgram('cut');
  canvas.setActiveScene(store.getState().scenes[2]?.id ?? '');
  canvas.addTextSource({ name: 'Guest name', content: 'Tomas Reyne' });
  return runtime;
};

/**
 * The fourth paragraph is Hebrew, so the script mixes right-to-left text with left-to-right text.
 */
const SCRIPT = `Good evening from Pier 9, and welcome to Harbour Nights.

Tonight Tomas Reyne plays the piano that he has built on this very stage.
ערב טוב לכל מי שצופה בנו מחיפה.
First, the harbour as you have never seen it.`;

/**
 * Returns undefined until the effect has run, so callers must be ready to render nothing at first.
 * The effect has no dependencies: a prepare function written inline is new on each render, yet the
 * production is not rebuilt. A later prepare function is therefore not applied to a production
 * that already exists.
 */
export const useProduction = (prepare: (runtime: RunningStudio) => void): RunningStudio | undefined => {
  const [runtime, setRuntime] = useState<RunningStudio>();
  const prepareNew = useEffectEvent(prepare);
  useEffect(() => {
    const created = createProduction();
    // Comes before setRuntime, so that no component renders a production that is only partly set
    // up. If it throws, the runtime is never handed out.
    prepareNew(created);
    setRuntime(created);
    return created.dispose;
  }, []);
  return runtime;
};

type ShellProps = { prepare: (runtime: RunningStudio) => void; children?: ReactNode };

export const Shell = ({ prepare, children }: ShellProps) => {
  const runtime = useProduction(prepare);
  if (!runtime) return null;
  return (
    <StudioRuntimeProvider runtime={runtime}>
      <StudioUiProvider>
        <StudioShell runtime={runtime} onLogout={nothing} />
        {children}
      </StudioUiProvider>
    </StudioRuntimeProvider>
  );
};

export const Studio = () => <Shell prepare={nothing} />;
export const WorkspaceManager = () => (
  <Shell
    prepare={(runtime) => {
      // The preset is saved first, so the manager already has an entry when it opens.
      const workspaceLayout = useWorkspaceLayout.of(runtime);
      workspaceLayout.saveUserPreset('Harbour Nights');
      workspaceLayout.setManagerOpen(true);
    }}
  />
);
export const Teleprompter = () => (
  <Shell
    prepare={(runtime) => {
      const teleprompter = useTeleprompter.of(runtime);
      teleprompter.saveScript({ id: 'opening', name: 'Opening', text: SCRIPT });
      teleprompter.open();
    }}
  />
);

/**
 * Places two screens of equal size side by side: Desk starts at x 0 and is the primary one,
 * Projector starts at x 1920, where Desk ends.
 */
const displays = ['Desk', 'Projector'].map((label, index) => {
  const bounds = { x: index * 1920, y: 0, width: 1920, height: 1080 };
  const kind = { primary: index === 0, internal: false, scaleFactor: 1, rotation: 0 };
  return { id: label, label, bounds, workArea: bounds, ...kind };
});
/**
 * The surface is also the windowId, so a surface can appear once in a list. The display decides
 * the mode: a window on Desk is windowed, on any other display fullscreen.
 */
const openWindow = (surface: string, title: string, displayId: string): StudioWindowDescriptor => ({
  windowId: surface,
  surface,
  instanceKey: 'default',
  title,
  displayId,
  alwaysOnTop: false,
  isLoading: false,
  bounds: { x: 0, y: 0, width: 960, height: 578 },
  mode: displayId === 'Desk' ? 'windowed' : 'fullscreen',
  warning: '',
});
const moved = 'A display was disconnected. This window was moved to the primary display.';

export const WindowsManager = () => {
  // The update ignores the previous registry and returns a whole new one. Its windows show three
  // conditions: fullscreen on the second display, moved with a warning, and still loading.
  const runtime = useProduction((created) =>
    useStudioWindows.of(created).registry.update(() => ({
      displays,
      windows: [
        openWindow('program', 'VarNelo Vero Monitor', 'Projector'),
        { ...openWindow('audio-mixer', 'VarNelo Audio Mixer', 'Desk'), warning: moved },
        { ...openWindow('scenes', 'VarNelo Scenes', 'Desk'), isLoading: true },
      ],
    })),
  );
  return (
    runtime && (
      <StudioRuntimeProvider runtime={runtime}>
        <StudioWindowsManager onClose={nothing} />
      </StudioRuntimeProvider>
    )
  );
};
