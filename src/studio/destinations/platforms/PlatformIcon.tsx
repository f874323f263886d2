/*
 * Turns a platform value of unknown type into an icon, by two routes that can disagree.
 * `platformMark` also understands labels and short forms and falls back to a server icon, while
 * `PlatformBadge` looks only for a badge key within the text and falls back to a radio icon. For
 * "Amazon Live" the first finds `amazonVero` and the second `vero`.
 */
import { Radio, Server } from 'lucide-react';
import { findPlatform, type PlatformKey } from '../../../../bridge/broadcast/platformTable';
import {
  AmazonMark,
  FacebookMark,
  Icon,
  type IconDrawing,
  InstagramMark,
  KickMark,
  LinkedInMark,
  SnapStreamMark,
  TelegramMark,
  TikTokMark,
  TwitchMark,
  VimeoMark,
  XMark,
  YouTubeMark,
} from '../../../ui';
import { platformIconKind, platformKeyOf } from './platformKinds';

/**
 * The type demands a mark for each platform key except `rtmp` and `varnelo`, so a new key does not
 * compile until it has one. `x` is added by hand because `platformIconKind` can return it.
 */
const MARKS: Record<Exclude<PlatformKey, 'rtmp' | 'varnelo'> | 'x', IconDrawing> = {
  youtube: YouTubeMark,
  facebook: FacebookMark,
  twitch: TwitchMark,
  linkedin: LinkedInMark,
  tiktok: TikTokMark,
  instagram: InstagramMark,
  x: XMark,
  kick: KickMark,
  telegram: TelegramMark,
  vimeo: VimeoMark,
  amazonVero: AmazonMark,
  snapstream: SnapStreamMark,
};
/**
 * The wider type lets a key without a mark, such as `rtmp` or `vero`, read as undefined, so that
 * each caller can choose its own fallback.
 */
const markOf = (key: string): IconDrawing | undefined => (MARKS as Record<string, IconDrawing | undefined>)[key];

/** A platform's icon, for places that also show its name. */
export const platformMark = (platform: unknown): IconDrawing => markOf(platformIconKind(platform)) ?? Server;

/** The small round icon beside a message or a viewer. */
export const PlatformBadge = ({ platform }: { platform: unknown }) => {
  const key = platformKeyOf(platform);
  const label = findPlatform(key)?.name ?? 'Vero platform';
  return (
    <span className={`studio-platform-badge studio-platform-badge--${key}`} role="img" title={label} aria-label={label}>
      <Icon of={markOf(key) ?? Radio} />
    </span>
  );
};
