const { PATH, VARNELO_CHROMIUM } = process.env;

/**
 * The whole environment that a started program gets from the session in which the tests run. With more of it, windows
 * would open on the contributor's own desktop, and their settings would affect the tests.
 */
export const cleanEnvironment: Record<string, string> = {
  PATH: PATH ?? '',
  LANG: 'C.UTF-8',
  ...(VARNELO_CHROMIUM && { VARNELO_CHROMIUM }),
};
