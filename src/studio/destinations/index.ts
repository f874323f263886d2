export type {
  ConnectedPlatformAccount,
  DestinationRecord,
  DestinationStatus,
  DestinationVeroStatus,
} from '../../../bridge/platforms';
export * from './audienceSummary';
export { createDestinations, type Destinations } from './createDestinations';
export * from './platforms/catalogue';
export * from './records/accounts';
export * from './records/reference';
export { maskStreamKey } from './records/rtmp';
export * from './records/selection';
