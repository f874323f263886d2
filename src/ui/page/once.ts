/** Returns a function that calls `install` only the first time. */
export const once = (install: () => void) => {
  let isInstalled = false;
  return () => {
    if (isInstalled) return;
    isInstalled = true;
    install();
  };
};
