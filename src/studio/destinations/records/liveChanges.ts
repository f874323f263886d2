/** Compares the selection with the destinations of the running broadcast, and works out the result of a change. */

import type { DestinationRecord, DestinationVeroStatus } from '../../../../bridge/broadcast/platforms';
import { fieldsOf } from '../../../../bridge/reading';
import type { VeroIdReport } from './reference';
import { selectedDestinationIds } from './selection';
import { normalized } from './texts';

type Ids = readonly string[];
export type VeroDestinationDelta = { added: string[]; removed: string[]; unchanged: string[] };
type Statuses = Record<string, DestinationVeroStatus>;

const uniqueIdList = (ids: Ids): string[] => [...new Set(ids.filter(Boolean))];

export const diffVeroDestinationIds = (previous: Ids, next: Ids): VeroDestinationDelta => ({
  added: uniqueIdList(next).filter((id) => !previous.includes(id)),
  removed: uniqueIdList(previous).filter((id) => !next.includes(id)),
  unchanged: uniqueIdList(next).filter((id) => previous.includes(id)),
});

export const hasVeroDestinationChanges = ({ added, removed }: VeroDestinationDelta): boolean =>
  added.length + removed.length > 0;

type Selection = { destinations: readonly DestinationRecord[]; veroDestinationIds: Ids };

/** One that waits joins without a press. */
const appliedIds = ({ destinations }: Selection): string[] =>
  selectedDestinationIds(destinations.filter(({ isWaiting }) => !isWaiting));

/**
 * Whether nothing is selected that can be used. END VERO is the way to end a broadcast, so its last destinations stay
 * until another one is selected.
 */
export const areLastKept = (state: Selection): boolean =>
  state.veroDestinationIds.length > 0 && appliedIds(state).length === 0;

/**
 * What "Apply live changes" would do. A destination that is being removed, and is selected again, must be added again.
 */
export const waitingVeroChanges = (state: Selection): VeroDestinationDelta => {
  const { destinations, veroDestinationIds } = state;
  if (areLastKept(state)) return diffVeroDestinationIds(veroDestinationIds, veroDestinationIds);
  const returns = (id: string) =>
    destinations.some((one) => one.id === id && one.enabled && one.veroStatus === 'stopping');
  return diffVeroDestinationIds(
    veroDestinationIds.filter((id) => !returns(id)),
    appliedIds(state),
  );
};

const OWN_IDS = ['id', 'destinationId', 'externalId', 'channelId', 'pageId', 'organizationId'];
const ACCOUNT_IDS = ['accountId', 'platformAccountId'];

/**
 * The service may name a destination by any of its ids. This finds the Studio's own ids. An account often has the same
 * id as its first channel, which then means only that channel. If it recognizes no receiver, the report says nothing about
 * our destinations.
 */
export const matchVeroIdsToDestinations = (
  report: VeroIdReport,
  destinations: readonly DestinationRecord[],
): VeroIdReport => {
  if (!report.hasData) return report;
  const reported = report.veroIds.map(normalized).filter(Boolean);
  const namedBy = (id: string, fields: readonly string[]) =>
    destinations.filter((destination) => fields.some((name) => normalized(fieldsOf(destination)[name]) === id));
  const matching = reported.map((id) => {
    const own = namedBy(id, OWN_IDS);
    return own.length > 0 ? own : namedBy(id, ACCOUNT_IDS);
  });
  const veroIds = uniqueIdList(matching.flat().map(({ id }) => id));
  const strangers = (report.strangers ?? 0) + matching.filter((own) => own.length === 0).length;
  return { veroIds, hasData: veroIds.length > 0 || strangers === 0, strangers };
};

/**
 * An added destination is on air, or has failed, only if the service says so. A platform may take a minute to start.
 */
export const resolveVeroDestinationStatuses = (
  { added, removed, unchanged }: VeroDestinationDelta,
  { veroIds, failedIds = [], hasData, strangers = 0 }: VeroIdReport,
): Statuses => {
  const isListed = (id: string) => hasData && veroIds.includes(id);
  const unlisted = (id: string) => {
    if (!hasData && strangers === 0) return 'unconfirmed';
    return failedIds.includes(id) ? 'failed' : 'starting';
  };
  return Object.fromEntries([
    ...unchanged.map((id) => [id, 'vero']),
    ...added.map((id) => [id, isListed(id) ? 'vero' : unlisted(id)]),
    ...removed.map((id) => [id, isListed(id) ? 'stopping' : 'stopped']),
  ]);
};

export const splitUnsettledDestinations = ({ added }: VeroDestinationDelta, statuses: Statuses) => ({
  failed: added.filter((id) => statuses[id] === 'failed'),
  unconfirmed: added.filter((id) => statuses[id] === 'unconfirmed'),
});

export const nextVeroDestinationIds = ({ added, removed, unchanged }: VeroDestinationDelta, statuses: Statuses) => [
  ...unchanged,
  ...added.filter((id) => statuses[id] === 'vero' || statuses[id] === 'starting'),
  ...removed.filter((id) => statuses[id] === 'stopping'),
];

export const unchangedDestinationsStayedVero = ({ unchanged }: VeroDestinationDelta, report: VeroIdReport): boolean =>
  !report.hasData || unchanged.every((id) => report.veroIds.includes(id));
