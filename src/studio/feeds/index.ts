export { createFeeds, type Feeds, type SourceFeed, useFeeds } from './createFeeds';
export type { Delivery, FromReceiver, Order, Want } from './messages';
export { SourcePicture, useSourceSize } from './SourcePicture';
