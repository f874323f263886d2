/** For what listens to the whole page: installed by the first call, later calls do nothing. */
export const once = (install: () => void) => {
  let isInstalled = false;
  return () => {
    if (isInstalled) return;
    isInstalled = true;
    install();
  };
};
