/** Where `npm run browser` serves the Studio. */
export const BROWSER_STUDIO = 'http://127.0.0.1:4173';
const STUDIO_ORIGINS = ['http://studio.localhost', 'http://127.0.0.1:5173', BROWSER_STUDIO];

/** A page that the service may tell what an operator has agreed to. */
export const isStudioOrigin = (origin: string): boolean => STUDIO_ORIGINS.includes(origin);

/**
 * Programs send no origin. Any page on the web can reach a loopback port, so a page must be the Studio's,
 * or one that the service serves itself under its own address.
 */
export const isAllowedOrigin = (origin: string | undefined, ownAddress: string): boolean =>
  origin === undefined || origin === ownAddress || isStudioOrigin(origin);
