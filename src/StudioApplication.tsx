import { useEffect } from 'react';
import { readStudioCapabilities } from './config/studioCapabilities';
import { Wordmark } from './look/Wordmark';

/** The page's root. The host shows the window once this is drawn. */
export const StudioApplication = () => {
  useEffect(() => {
    window.varnelo?.app?.rendererReady?.();
    return window.varnelo?.app?.onCloseRequest?.(() => window.varnelo?.app?.confirmClose?.());
  }, []);

  return (
    <main className="opening">
      <Wordmark />
      <p className="note">{readStudioCapabilities().label}</p>
    </main>
  );
};
