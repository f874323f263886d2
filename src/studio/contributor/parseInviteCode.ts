import { codeInLink, readInviteCode } from '../../../bridge/guests/inviteCode';

const IS_LINK = /^[a-z][a-z0-9+.-]*:\/\//i;
const SCHEMES = ['http:', 'https:', 'varnelo:', 'varnelo-studio:'];

/** The code in an invite link; an empty text if there is none. */
export const codeOfLink = (link: string): string => {
  const address = URL.canParse(link) ? new URL(link) : undefined;
  return address && SCHEMES.includes(address.protocol) ? codeInLink(address) : '';
};

/** Reads the invite code from a text or a link. Throws an error with the reason if there is none. */
export const parseInviteCode = (text: string): string => {
  const given = text.trim();
  if (!given) throw new Error('Enter an invite code or direct link.');
  const code = readInviteCode(IS_LINK.test(given) ? codeOfLink(given) : given);
  if (!code) throw new Error('The production invite code is invalid.');
  return code;
};
