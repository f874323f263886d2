/*
 * Answers two bridge requests, one for the state of updates and one to dismiss the notice. The
 * policy is fetched anew for each state request, and only the dismissal is remembered between
 * calls.
 */
import type { UpdateState } from '../bridge/app/updates';
import { messageOf } from '../bridge/reading';
import type { Shared } from '../host/shared';
import { readServerPolicy, type ServerPolicy } from '../host/updates/serverPolicy';

/**
 * The channel is used three times: in the request, when the policy is read and in the answer. They
 * have to agree.
 */
const ASKED = { platform: 'web', channel: 'stable' };

type Given = Pick<Shared, 'bridge' | 'clients'> & {
  urls: Pick<Shared['urls'], 'appVersion'>;
  log: Pick<Shared['log'], 'warn'>;
};

/**
 * Answers with the service's update policy. Nothing is installed here: a reloaded page is always the newest version.
 */
export const registerUpdatePolicy = ({ bridge, clients, urls, log }: Given): void => {
  // Lives in memory only, so a reload brings it back to false.
  let dismissedForSession = false;

  const askServer = (): Promise<ServerPolicy | undefined> =>
    clients
      .userAxios('app/update-policy', { params: ASKED, skipVarNeloKey: true, retryOnKeyRefresh: false })
      .then(({ data }) => readServerPolicy(data, ASKED.channel))
      .catch((error) => {
        // A failure is logged and becomes undefined, so the state is still answered, with null for
        // the message, notice and compatibility.
        log.warn('update', `policy unavailable: ${messageOf(error)}`);
        return undefined;
      });

  bridge.answer('updates', 'state', async (): Promise<UpdateState> => {
    const policy = await askServer();
    return {
      phase: 'none',
      info: null,
      progress: null,
      error: null,
      mandatory: false,
      disabledReason: '',
      simulation: false,
      checked: true,
      initialized: true,
      popupShown: false,
      downloadStarted: false,
      dismissedForSession,
      installDeferred: false,
      currentVersion: urls.appVersion,
      channel: ASKED.channel,
      policyMessage: policy?.message ?? null,
      noticeUrl: policy?.noticeUrl ?? null,
      compatibility: policy?.compatibility ?? null,
    };
  });
  bridge.answer('updates', 'dismiss', () => {
    dismissedForSession = true;
    return { ok: true as const };
  });
};
