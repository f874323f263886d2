/** Websites that the Studio links to. */

export const WEBSITE_URL = 'https://varnelo.example/';
export const TERMS_URL = `${WEBSITE_URL}terms`;
export const PRIVACY_URL = `${WEBSITE_URL}privacy`;
export const HELP_URL = `${WEBSITE_URL}help/`;

/** The platforms' rules about who may go live. */
export const PLATFORM_HELP_URLS: Record<string, string> = {
  linkedin: 'https://www.linkedin.com/help/linkedin/answer/a564446',
  facebook: 'https://www.facebook.com/help/1534561009906955',
  youtube: 'https://support.google.com/youtube/answer/2474026',
  tiktok: 'https://developers.tiktok.com/',
  instagram: 'https://help.instagram.com/',
};
/** The phone app in the two app stores. */
export const PHONE_APP_URLS = { apple: `${WEBSITE_URL}app/ios`, google: `${WEBSITE_URL}app/android` };
