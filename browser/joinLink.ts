import { fieldsOf } from '../bridge/reading';
import { createJoinLinkQueue } from '../host/bridgeScripts/joinLinks';

const PARAMETER = 'join';
const LONGEST = 64;

type Call = (...given: unknown[]) => Promise<unknown>;

/**
 * Says whether the service has answered about the invite. A broken network or an expired sign-in says nothing about it.
 */
const isAboutInvite = (answer: unknown): boolean => {
  const { ok, status } = fieldsOf(answer);
  return ok === true || [400, 403, 404, 409, 410].includes(Number(status));
};

/**
 * Handles an invite that was opened in the browser. Its code stays in the address until the service has answered, so
 * the question also appears after a sign-in or a reload.
 */
export const followJoinLink = (
  production: Record<string, unknown>,
  { location, history }: Pick<Window, 'location' | 'history'>,
): void => {
  const links = createJoinLinkQueue();
  links.deliver(new URL(location.href).searchParams.get(PARAMETER)?.slice(0, LONGEST));
  const resolve = production.resolveInvite as Call;
  production.onJoinLink = links.subscribe;
  production.resolveInvite = async (...given: unknown[]) => {
    const answer = await resolve(...given);
    const address = new URL(location.href);
    if (address.searchParams.has(PARAMETER) && isAboutInvite(answer)) {
      address.searchParams.delete(PARAMETER);
      history.replaceState(history.state, '', address);
    }
    return answer;
  };
};
