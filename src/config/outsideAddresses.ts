/** Pages of the maker that the Studio leads to. */

export const WEBSITE_URL = 'https://varnelo.example/';
export const TERMS_URL = `${WEBSITE_URL}terms`;
export const PRIVACY_URL = `${WEBSITE_URL}privacy`;
export const HELP_URL = `${WEBSITE_URL}help/`;

/** Where platforms say who may go live on them. */
export const PLATFORM_HELP_URLS: Record<string, string> = {
  linkedin: 'https://www.linkedin.com/help/linkedin/answer/a564446',
  facebook: 'https://www.facebook.com/help/1534561009906955',
  youtube: 'https://support.google.com/youtube/answer/2474026',
  tiktok: 'https://developers.tiktok.com/',
  instagram: 'https://help.instagram.com/',
};
/** The app with which a phone goes live, in the two stores. */
export const PHONE_APP_URLS = { apple: `${WEBSITE_URL}app/ios`, google: `${WEBSITE_URL}app/android` };
