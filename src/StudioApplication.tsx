import { Suspense, useEffect } from 'react';
import { SessionRestoringScreen } from './features/auth/screens/StudioPreparingScreen';
import { OneStudioTab } from './OneStudioTab';

/** The root of the page. The host shows the window once this has rendered. */
export const StudioApplication = () => {
  useEffect(() => {
    window.varnelo?.app?.rendererReady?.();
  }, []);

  return (
    <Suspense fallback={<SessionRestoringScreen />}>
      <OneStudioTab />
    </Suspense>
  );
};
