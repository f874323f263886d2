import './windows.css';
import { useEffect, useState } from 'react';
import { Button, EmptyState, PanelErrorBoundary, SurfaceBarProvider } from '../../../ui';
import { StudioRuntimeProvider } from '../../runtime';
import { type WindowRow, windowOf } from '../frame/surfaceTable';
import { WorkspaceUiProvider } from '../frame/workspaceUi';
import type { SharedStudio } from './sharedStudio';

const WindowFrame = ({ content: Content, window: { title } }: WindowRow) => {
  const [controls, setControls] = useState<HTMLElement | null>(null);
  useEffect(() => {
    document.title = title;
  }, [title]);
  const returnToStudio = async () => {
    await window.varnelo?.windows?.focusOwner?.();
    window.close();
  };
  return (
    <div className="window">
      <header className="surface__bar">
        <h1 className="surface__title">{title}</h1>
        <div ref={setControls} className="surface__controls" />
        <Button onClick={returnToStudio}>Return to Studio</Button>
      </header>
      <main className="surface__content">
        <SurfaceBarProvider value={controls}>
          <PanelErrorBoundary label={title}>
            <Content />
          </PanelErrorBoundary>
        </SurfaceBarProvider>
      </main>
    </div>
  );
};

/** The whole page of a window beside the main one: one surface, drawn from the production of the page that opened it. */
export const StudioWindow = ({ studio, surface }: { studio: SharedStudio | undefined; surface: string | null }) => {
  const row = windowOf(surface);
  if (!studio || !row) return <EmptyState title="Studio window unavailable" text="Studio is disconnected." />;
  return (
    <StudioRuntimeProvider runtime={studio.runtime}>
      <WorkspaceUiProvider value={studio.ui}>
        <WindowFrame {...row} />
      </WorkspaceUiProvider>
    </StudioRuntimeProvider>
  );
};
