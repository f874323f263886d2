import { OutsideLink } from '../../../features/auth/form/LegalConsent';
import { PLATFORM_CATALOGUE } from './catalogue';

/** A platform's conditions for going live, with a link to the article that explains them. */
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
