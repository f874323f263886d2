/** The names in user agents. Most browsers also name older ones, so the order matters. */
const NAMES = { Edg: 'edge', OPR: 'opera', Firefox: 'firefox', Chrome: 'chrome', Safari: 'safari' };

export const browserName = (userAgent: string): string =>
  Object.entries(NAMES).find(([name]) => userAgent.includes(`${name}/`))?.[1] ?? 'other';
