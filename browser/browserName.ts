/** As browsers call themselves. Most also name those that pages were once written for, so the order decides. */
const NAMES = { Edg: 'edge', OPR: 'opera', Firefox: 'firefox', Chrome: 'chrome', Safari: 'safari' };

export const browserName = (userAgent: string): string =>
  Object.entries(NAMES).find(([name]) => userAgent.includes(`${name}/`))?.[1] ?? 'other';
