/** The code by which people join a production, as they type it, read it out or open it as a link. */

const SHORTEST = 6;
const LONGEST = 32;

/** "ab12-cd34" is AB12CD34. Nothing when it cannot be a code. */
export const readInviteCode = (given: string): string | undefined => {
  const code = given.replace(/[^A-Za-z0-9]/g, '').toUpperCase();
  return code.length >= SHORTEST && code.length <= LONGEST ? code : undefined;
};

/** Wherever the link carries it; empty when it carries none. */
export const codeInLink = ({ pathname, searchParams, hash }: URL): string => {
  // Pages of one address keep their query behind the hash.
  const inHash = new URLSearchParams(hash.split('?').slice(1).join('?'));
  const named = ['code', 'inviteCode', 'invite'].map((name) => searchParams.get(name));
  const last = pathname.split('/').filter(Boolean).at(-1) ?? '';
  return [...named, inHash.get('code'), last.toLowerCase() === 'join' ? '' : last].find(Boolean) ?? '';
};
