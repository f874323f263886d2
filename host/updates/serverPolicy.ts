import type { Compatibility } from '../../bridge/app/updates';
import { fieldsOf, trimmedText } from '../../bridge/reading';
import { type Feed, feedAt, resolveChannel, withoutEndSlash } from './releaseFeed';

/** The servers' settings for updates of this version. */
export type ServerPolicy = {
  channel: string;
  message: string | null;
  noticeUrl: string | null;
  /** Replaces every other feed. */
  feed: Feed | undefined;
  compatibility: Compatibility;
};

/** Throws when the feed is not safe. The other settings cannot be trusted then. */
export const readServerPolicy = (given: unknown, configuredChannel: string): ServerPolicy => {
  const policy = fieldsOf(given);
  const address = withoutEndSlash(trimmedText(policy.feedUrl));
  if (address && !(URL.canParse(address) && new URL(address).protocol === 'https:'))
    throw new Error('update policy feed must use HTTPS');
  return {
    channel: resolveChannel(trimmedText(policy.channel) || configuredChannel),
    message: trimmedText(policy.message) || null,
    noticeUrl: trimmedText(policy.noticeUrl) || null,
    feed: address ? feedAt(address) : undefined,
    compatibility: {
      userServerVersion: policy.userServerVersion ?? null,
      mediaServerVersion: policy.mediaServerVersion ?? null,
      frontEnds: policy.frontEnds ?? null,
    },
  };
};
