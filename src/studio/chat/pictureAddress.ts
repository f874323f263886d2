/** Names that a network gives to its own devices. */
const OF_THIS_NETWORK = /\.(localhost|local|lan|home|internal|intranet|corp|private|home\.arpa)$/i;

/**
 * Whether a stranger's picture may be loaded: from the web, never from this computer or its network, where opening an
 * address can do something. Pictures on the web have names; a number may lead anywhere.
 */
export const isPictureOfTheWeb = (address: string): boolean => {
  if (!URL.canParse(address)) return false;
  const { protocol, hostname } = new URL(address);
  return protocol === 'https:' && /\.[a-z][a-z0-9-]+$/i.test(hostname) && !OF_THIS_NETWORK.test(hostname);
};
