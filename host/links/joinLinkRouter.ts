import { codeInLink, readInviteCode } from '../../bridge/guests/inviteCode';

type Given = {
  scheme: string;
  /** Sends a code to the main page; false when no page can receive it. */
  deliver: (code: string) => boolean;
  handleOther: (link: string) => void;
};

/** The invite code in a link such as "varnelo-studio://production/join?code=ABC123". */
export const inviteCodeOf = (scheme: string, link: string): string | undefined => {
  if (!URL.canParse(link)) return undefined;
  const address = new URL(link);
  const { protocol, host, pathname } = address;
  const [action] = pathname.split('/').filter(Boolean);
  if (protocol !== `${scheme}:` || host.toLowerCase() !== 'production' || action?.toLowerCase() !== 'join')
    return undefined;
  return readInviteCode(codeInLink(address));
};

/** Keeps the latest invite code until the main page can receive it. All other links belong to a sign-in. */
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
