import type { DestinationRecord, DestinationStatus } from '../../destinations';

/**
 * Own servers may share a name, and the service may have ids of its own for them. Nobody then knows which of them a report
 * is about. So they keep their status until each of them has failed.
 */
export const createNamesakes = () => {
  /** By the servers that share a name: the service's ids of those that have failed. */
  const failures = new Map<string, Set<string>>();
  let reports = 0;

  /** Whether a report applies to all destinations that it fits. */
  return (fitting: readonly DestinationRecord[], serviceId: string, status: DestinationStatus): boolean => {
    if (fitting.length < 2 || fitting.some(({ type }) => type !== 'rtmp')) return true;
    const key = fitting.map(({ id }) => id).join();
    const failed = failures.get(key) ?? new Set();
    failures.set(key, failed);
    reports += 1;
    if (status === 'Offline') failed.add(serviceId || `report ${reports}`);
    else if (serviceId) failed.delete(serviceId);
    else failed.clear();
    return status !== 'Offline' || failed.size >= fitting.length;
  };
};
