import { trimmed } from '../../bridge/reading';

const UPDATE_CHANNELS = ['internal', 'beta', 'stable'];
const DEFAULT_CHANNEL = 'stable';

/** A typing error in the setting must not stop the start, nor lead to an unfinished version. */
export const resolveChannel = (given: unknown): string => {
  const channel = trimmed(given).toLowerCase();
  return UPDATE_CHANNELS.includes(channel) ? channel : DEFAULT_CHANNEL;
};

export type Feed = { provider: string; channel: string; [field: string]: unknown };
export type FeedConfig = Record<'channel' | 'provider' | 'url' | 'owner' | 'repo' | 'bucket' | 'path', string>;

/** The address of the releases comes from settings, so they can be moved without a new build. */
export const readFeedConfig = (env: NodeJS.ProcessEnv): FeedConfig => ({
  channel: env.VARNELO_UPDATE_CHANNEL ?? '',
  provider: env.VARNELO_UPDATE_PROVIDER ?? '',
  url: env.VARNELO_UPDATE_URL ?? '',
  owner: env.VARNELO_UPDATE_GITHUB_OWNER ?? '',
  repo: env.VARNELO_UPDATE_GITHUB_REPO ?? '',
  bucket: env.VARNELO_UPDATE_S3_BUCKET ?? '',
  path: env.VARNELO_UPDATE_S3_PATH ?? '',
});

export const withoutEndSlash = (address: string): string => address.trim().replace(/\/+$/, '');

/**
 * The folder's path contains the Studio's channel. Inside it, the updater always looks for a channel with this name.
 */
export const feedAt = (url: string): Feed => ({ provider: 'generic', url, channel: 'latest' });

export const resolveFeedConfig = (config: FeedConfig): { ok: true; feed: Feed } | { ok: false; reason: string } => {
  const channel = resolveChannel(config.channel);
  const provider = config.provider.trim().toLowerCase();
  const owner = config.owner.trim();
  const repo = config.repo.trim();
  const bucket = config.bucket.trim();
  const url = withoutEndSlash(config.url);
  switch (provider) {
    case '':
      return { ok: false, reason: 'no update provider configured' };
    case 'generic':
      if (!url) return { ok: false, reason: 'generic provider requires a base URL' };
      return { ok: true, feed: feedAt(`${url}/${channel}`) };
    case 'github':
      if (!owner || !repo) return { ok: false, reason: 'github provider requires owner and repo' };
      return { ok: true, feed: { provider, owner, repo, channel, private: false } };
    case 's3':
      if (!bucket) return { ok: false, reason: 's3 provider requires a bucket' };
      return { ok: true, feed: { provider, bucket, path: `${withoutEndSlash(config.path)}/${channel}`, channel } };
    default:
      return { ok: false, reason: `unsupported update provider "${provider}"` };
  }
};
