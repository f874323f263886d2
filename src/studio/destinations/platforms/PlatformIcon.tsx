import { Radio, Server } from 'lucide-react';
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

const MARKS: Record<string, { mark: IconDrawing; label: string }> = {
  youtube: { mark: YouTubeMark, label: 'YouTube' },
  facebook: { mark: FacebookMark, label: 'Facebook' },
  twitch: { mark: TwitchMark, label: 'Twitch' },
  linkedin: { mark: LinkedInMark, label: 'LinkedIn' },
  tiktok: { mark: TikTokMark, label: 'TikTok' },
  instagram: { mark: InstagramMark, label: 'Instagram' },
  x: { mark: XMark, label: 'X' },
  kick: { mark: KickMark, label: 'Kick' },
  telegram: { mark: TelegramMark, label: 'Telegram' },
  vimeo: { mark: VimeoMark, label: 'Vimeo' },
  amazonVero: { mark: AmazonMark, label: 'Amazon Live' },
  snapstream: { mark: SnapStreamMark, label: 'SnapStream' },
};

/** A platform's icon, for places that also show its name. */
export const platformMark = (platform: unknown): IconDrawing => MARKS[platformIconKind(platform)]?.mark ?? Server;

/** The small round icon beside a message or a viewer. */
export const PlatformBadge = ({ platform }: { platform: unknown }) => {
  const key = platformKeyOf(platform);
  const { mark, label } = MARKS[key] ?? { mark: Radio, label: 'Vero platform' };
  return (
    <span className={`studio-platform-badge studio-platform-badge--${key}`} role="img" title={label} aria-label={label}>
      <Icon of={mark} />
    </span>
  );
};
