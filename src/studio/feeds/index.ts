export { createFeeds, type Feeds, type HeldFrame, type SourceFeed } from './createFeeds';
export type { Delivery, Order, Want } from './messages';
export { SourcePicture, useSourceSize } from './SourcePicture';
