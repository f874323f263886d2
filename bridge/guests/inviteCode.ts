/** The code with which people join a production. They type it, read it out or open it as a link. */

const SHORTEST = 6;
const LONGEST = 32;

/** "ab12-cd34" becomes AB12CD34. `undefined` when the text cannot be a code. */
export const readInviteCode = (given: string): string | undefined => {
  const code = given.replace(/[^A-Za-z0-9]/g, '').toUpperCase();
  return code.length >= SHORTEST && code.length <= LONGEST ? code : undefined;
};

/** Finds the code anywhere in the link; empty when there is none. */
export const codeInLink = ({ pathname, searchParams, hash }: URL): string => {
  // Pages that route by the hash have their query behind it.
  const inHash = new URLSearchParams(hash.split('?').slice(1).join('?'));
  const named = ['code', 'inviteCode', 'invite'].map((name) => searchParams.get(name));
  const last = pathname.split('/').filter(Boolean).at(-1) ?? '';
  return [...named, inHash.get('code'), last.toLowerCase() === 'join' ? '' : last].find(Boolean) ?? '';
};
