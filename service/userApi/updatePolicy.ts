const CURRENT = '3.0.0';
const FRONT_END = { requiresUserServer: CURRENT, requiresMediaServer: CURRENT, minSupported: '1.0.0', latest: '1.0.0' };

/** Says which versions of the Studio and of the servers fit together. It offers no downloads. */
export const UPDATE_POLICY = {
  channel: 'stable',
  message: '',
  noticeUrl: '',
  feedUrl: '',
  userServerVersion: CURRENT,
  mediaServerVersion: CURRENT,
  frontEnds: { desktop: FRONT_END, 'studio-web': FRONT_END },
};
