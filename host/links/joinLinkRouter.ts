type Given = {
  scheme: string;
  /** Sends a code to the main page; false while there is none that could take it. */
  deliver: (code: string) => boolean;
  handleOther: (link: string) => void;
};

const CODE_NAMES = ['code', 'inviteCode', 'invite'];

/** The invite code of a link such as "varnelo-studio://production/join?code=ABC123", wherever the link carries it. */
export const inviteCodeOf = (scheme: string, link: string): string | undefined => {
  let url: URL;
  try {
    url = new URL(link);
  } catch {
    return undefined;
  }
  const [action, inPath] = url.pathname.split('/').filter(Boolean);
  if (url.protocol !== `${scheme}:` || url.host !== 'production' || action !== 'join') return undefined;
  const named = [url.searchParams, new URLSearchParams(url.hash.replace(/^#\??/, ''))].flatMap((query) =>
    CODE_NAMES.map((name) => query.get(name)),
  );
  const code = (named.find(Boolean) ?? inPath ?? '').toUpperCase();
  return /^[A-Z0-9]{6,32}$/.test(code) ? code : undefined;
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
