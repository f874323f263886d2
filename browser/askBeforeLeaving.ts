/** The browser asks before a tab closes or loads again, but only while that would end something. */
export const askBeforeLeaving = (isBusy: () => boolean): void =>
  window.addEventListener('beforeunload', (event) => {
    if (isBusy()) event.preventDefault();
  });
