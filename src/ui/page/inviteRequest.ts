/** Asks whoever listens to open the contributor invite dialog, from anywhere in the page. */
const listeners = new Set<() => void>();

export const requestContributorInvite = () => {
  for (const listener of [...listeners]) listener();
};

export const onContributorInviteRequest = (listener: () => void): (() => void) => {
  listeners.add(listener);
  return () => {
    listeners.delete(listener);
  };
};
