export type {
  DestinationRecord,
  DestinationStatus,
  DestinationVeroStatus,
} from '../../../bridge/broadcast/platforms';
export * from './audienceSummary';
export { createDestinations, type Destinations, useDestinations } from './createDestinations';
export { BroadcastHub } from './hub/BroadcastHub';
export { ApplyVeroChanges } from './panel/ApplyVeroChanges';
export { DestinationsPanel, DestinationsTab, ManageDestinations } from './panel/DestinationsPanel';
export {
  destinationStateLabel,
  hubDestinationName,
  isListedDestination,
  receivingCount,
  troubledDestinationCount,
} from './panel/rowRules';
export * from './platforms/catalogue';
export { PlatformBadge, platformMark } from './platforms/PlatformIcon';
export { platformKindOf } from './platforms/platformKinds';
export * from './records/accounts';
export * from './records/liveChanges';
export * from './records/reference';
export { withoutStreamKeys } from './records/rtmp';
export * from './records/selection';
export { firstPresent } from './records/texts';
export { destinationsPart, type ViewCount, type ViewerSample } from './state';
export { Statistics } from './surfaces/Statistics';
export { TelegramConnectDialog } from './telegram/TelegramConnectDialog';
