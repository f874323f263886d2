/** Pages and pictures of the maker that the Studio points to. */

export const WEBSITE_URL = 'https://varnelo.example/';
export const TERMS_URL = `${WEBSITE_URL}terms`;
export const PRIVACY_URL = `${WEBSITE_URL}privacy`;
export const DEFAULT_WATERMARK_URL = `${WEBSITE_URL}images/watermark.png`;
