type Given = {
  scheme: string;
  /** Sends a code to the main page; false while there is none that could take it. */
  deliver: (code: string) => boolean;
  handleOther: (link: string) => void;
};

/** As people read a code out or type it: "ab-cd-12". */
const normalizeInviteCode = (given: string): string | undefined => {
  const code = given.replace(/[^A-Za-z0-9]/g, '').toUpperCase();
  return code.length >= 6 && code.length <= 32 ? code : undefined;
};

/** The invite code of a link such as "varnelo-studio://production/join?code=ABC123", wherever the link carries it. */
export const inviteCodeOf = (scheme: string, link: string): string | undefined => {
  if (!URL.canParse(link)) return undefined;
  const { protocol, host, pathname, searchParams, hash } = new URL(link);
  const [action, inPath] = pathname.split('/').filter(Boolean);
  if (protocol !== `${scheme}:` || host.toLowerCase() !== 'production' || action?.toLowerCase() !== 'join')
    return undefined;
  // Pages of one address keep their query behind the hash.
  const inHash = new URLSearchParams(hash.split('?').slice(1).join('?'));
  const named = ['code', 'inviteCode', 'invite'].map((name) => searchParams.get(name));
  return normalizeInviteCode([...named, inHash.get('code'), inPath].find(Boolean) ?? '');
};

/** Keeps the newest invite code until the main page can take it. Every other link belongs to a sign-in. */
export const createJoinLinkRouter = ({ scheme, deliver, handleOther }: Given) => {
  let pending = '';
  const flush = (): boolean => {
    if (!pending || !deliver(pending)) return false;
    pending = '';
    return true;
  };
  return {
    route: (link: string): boolean => {
      const code = inviteCodeOf(scheme, link);
      if (!code) {
        handleOther(link);
        return false;
      }
      pending = code;
      return flush();
    },
    flush,
    pending: () => pending,
  };
};
