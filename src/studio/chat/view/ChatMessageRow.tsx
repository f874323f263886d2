/*
 * Draws one chat message as a list item: face and platform badge, name, stars, text and time. The
 * row is memoized, so it renders again when the message or its children are a new reference; an
 * item changed in place would keep its old look. Buttons for a message come in as children and
 * stand after the text.
 */
import { Heart } from 'lucide-react';
import { memo, type ReactNode } from 'react';
import { BrandLogoMark, classes, Icon, StrangersPicture } from '../../../ui';
import { audiencePlatformLabel, PlatformBadge, platformKindOf } from '../../destinations';
import type { ChatItem } from '../../program';
import { EmoteText } from './EmoteText';

/**
 * Built once and shared by the rows, since creating a formatter costs far more than using it. The
 * undefined locale means the viewer's own.
 */
const clock = new Intl.DateTimeFormat(undefined, { hour: '2-digit', minute: '2-digit' });

const VarNeloChatBadge = () => (
  <span className="studio-platform-badge" title="VarNelo">
    <BrandLogoMark />
  </span>
);

const initialOf = (name: string): string => (/[\p{L}\p{N}]/u.exec(name)?.[0] ?? 'U').toUpperCase();

const Face = ({ message: { profilePhotoUrl, type }, name }: { message: ChatItem; name: string }) => (
  <StrangersPicture
    address={profilePhotoUrl}
    size={24}
    otherwise={type === 'reaction' ? <Icon of={Heart} /> : <span aria-hidden>{initialOf(name)}</span>}
  />
);

type ChatMessageRowProps = { message: ChatItem; children?: ReactNode };

/** One message. Name and text are in `<bdi>` elements, so that a right-to-left name does not reorder the line. */
export const ChatMessageRow = memo(({ message, children }: ChatMessageRowProps) => {
  const { value, type, platformName, profileDisplayName, isCommentByStreamer, paidStars, timestamp } = message;
  // The host's own message may arrive without a name; the platform's label then stands in, also
  // for the initial.
  const name = profileDisplayName || audiencePlatformLabel(platformKindOf(platformName));
  return (
    <li
      // Hearts come by the dozen.
      aria-live={type === 'reaction' ? 'off' : undefined}
      className={classes(
        'msg said',
        type === 'reaction' && 'said--reaction',
        paidStars > 0 && 'said--paid',
        isCommentByStreamer && 'msg--own',
      )}
    >
      <span className="said__face">
        <Face message={message} name={name} />
        {isCommentByStreamer ? <VarNeloChatBadge /> : <PlatformBadge platform={platformName} />}
      </span>
      <div className="said__words">
        <b title={name}>
          <bdi>{name}</bdi>
        </b>{' '}
        {paidStars > 0 && <span className="said__stars">⭐ {paidStars}</span>}
        <bdi>{value ? <EmoteText value={value} /> : `⭐ ${paidStars} Stars`}</bdi>
        {children}
      </div>
      <time className="legend">{clock.format(timestamp)}</time>
    </li>
  );
});
