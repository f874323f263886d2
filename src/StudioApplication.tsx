import { Suspense, useEffect } from 'react';
import { SessionRestoringScreen } from './features/auth/screens/StudioPreparingScreen';
import { OneStudioTab } from './OneStudioTab';

/** The page's root. The host shows the window once this is drawn. */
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
