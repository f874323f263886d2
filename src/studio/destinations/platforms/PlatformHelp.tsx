import { OutsideLink } from '../../../features/auth/form/LegalConsent';
import { PLATFORM_CATALOGUE } from './catalogue';

/** What a platform asks of whoever goes live on it, and where that is explained. */
export const PlatformHelp = ({ platform }: { platform: string }) => {
  const { modalText, articleLink, articleLinkText } = PLATFORM_CATALOGUE.find(({ key }) => key === platform) ?? {};
  if (!articleLink) return null;
  return (
    <p className="note">
      {modalText && <>{modalText}. </>}
      <OutsideLink to={articleLink}>{articleLinkText}</OutsideLink>
    </p>
  );
};
