/** Pages of the maker that the Studio leads to. */

export const WEBSITE_URL = 'https://varnelo.example/';
export const TERMS_URL = `${WEBSITE_URL}terms`;
export const PRIVACY_URL = `${WEBSITE_URL}privacy`;
