/*
 * Renders a note on how to go live on a platform: a condition where one is recorded, then a link
 * made of the help address and the article's path. The lookup takes the exact platform key, and a
 * platform that has no entry renders nothing.
 */
import { HELP_URL } from '../../../config/outsideAddresses';
import { OutsideLink } from '../../../features/auth/form/LegalConsent';

/**
 * `condition` is written without its last full stop, because the note adds one and a space before
 * the link.
 */
const ARTICLES: Record<string, { on: string; path: string; condition?: string }> = {
  facebook: { on: 'Facebook groups', path: 'facebook-groups' },
  instagram: { on: 'Instagram', path: 'instagram' },
  tiktok: {
    on: 'TikTok',
    path: 'tiktok',
    condition: 'You have to have at least 1,000 followers to unlock TikTok live and special permissions to RTMP',
  },
  rtmp: { on: 'Custom RTMP', path: 'custom-rtmp' },
};

/** A platform's conditions for going live, with a link to the article that explains them. */
export const PlatformHelp = ({ platform }: { platform: string }) => {
  const article = ARTICLES[platform];
  if (!article) return null;
  return (
    <p className="note">
      {article.condition && <>{article.condition}. </>}
      <OutsideLink to={`${HELP_URL}streaming/${article.path}`}>{`Learn How to Stream to ${article.on}`}</OutsideLink>
    </p>
  );
};
