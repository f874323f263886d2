import type { Call } from './routes';

/** Where `npm run browser` serves the Studio. */
export const BROWSER_STUDIO = 'http://127.0.0.1:4173';
const STUDIO_ORIGINS = ['http://studio.localhost', 'http://127.0.0.1:5173', BROWSER_STUDIO];

/** Says whether the service may send this page the outcome of a consent. */
export const isStudioOrigin = (origin: string): boolean => STUDIO_ORIGINS.includes(origin);

/**
 * Programs send no origin. Any page on the web can reach a loopback port, so a page must be the Studio's own, or one
 * that the service serves under its own address.
 */
export const isAllowedOrigin = (origin: string | undefined, ownAddress: string): boolean =>
  origin === undefined || origin === ownAddress || isStudioOrigin(origin);

/** With this, the programs of the service say that they are no Studio. */
export const OWN_PROGRAM = { 'user-agent': 'varnelo-service' };

/** Says whether a guest, a phone or a page of the service itself calls. */
export const isOwnProgram = ({ headers, calledAt }: Call): boolean =>
  headers['user-agent'] === OWN_PROGRAM['user-agent'] || headers.origin === calledAt;
