import type { BroadcastReport, UsageSession } from '../../bridge/app/analytics';
import type { ServerClients } from '../api/serverClients';
import type { AccountSession } from '../auth/accountSession';
import { pause } from '../pause';
import type { Shared } from '../shared';
import { cleanBroadcast, cleanEvents, cleanSession, closeSessionAt } from './cleaning';

const SIGN_OUT_WAITS_MS = 1000;
const QUIT_WAITS_MS = 1500;
/** The page's share of these times. A page that is gone or hangs does not answer. */
const PAGE_WITHIN_MS = 700;

type Given = Pick<Shared, 'bridge'> & {
  mainWindow: Pick<Shared['mainWindow'], 'push'>;
  urls: Pick<Shared['urls'], 'appVersion'>;
  clients: Pick<ServerClients, 'userAxios'>;
  account: Pick<AccountSession, 'tokenFromPayload'>;
  surface: 'studio_desktop' | 'studio_web';
  /** The operating system and its release. */
  os: string;
  /** True when the operator has confirmed the end of the program. */
  isQuitting: () => boolean;
};

/**
 * Sends usage reports to the service. A failed report is not repeated here, because only the page knows which ones may
 * be. When a page is gone, its last drafts are sent from here.
 */
export const registerUsage = ({ bridge, mainWindow, clients, account, isQuitting, ...given }: Given) => {
  const stamp = { surface: given.surface, appVersion: given.urls.appVersion.slice(0, 40), os: given.os.slice(0, 40) };
  let session: { token: string; session: UsageSession } | undefined;
  let draft: { token: string; report: BroadcastReport } | undefined;
  const sending = new Set<Promise<unknown>>();
  let sessionClosed = () => {};

  const send = (token: string, path: string, body: object): Promise<{ ok: boolean }> => {
    if (!token) return Promise.resolve({ ok: false });
    const sent = clients.userAxios(`analytics/${path}`, { method: 'POST', token, body }).then(
      () => ({ ok: true }),
      () => ({ ok: false }),
    );
    sending.add(sent);
    return sent.finally(() => sending.delete(sent));
  };
  const sendSession = (token: string, told: UsageSession) => send(token, 'sessions', { ...told, ...stamp });
  const sendReport = (token: string, report: BroadcastReport) => send(token, 'broadcasts', { ...report, ...stamp });

  const sendDraft = ({ token, report }: NonNullable<typeof draft>) =>
    sendReport(token, { ...report, endReason: report.endReason ?? 'app_closed' });

  const closeSession = () => {
    if (session) sendSession(session.token, closeSessionAt(session.session, Date.now()));
    session = undefined;
  };

  bridge.answer('analytics', 'session', async (payload) => {
    const told = cleanSession(payload.session);
    if (!told) return { ok: false };
    const token = account.tokenFromPayload(payload);
    // The page of the earlier session has died.
    if (session && session.session.sessionId !== told.sessionId) closeSession();
    session = told.phase === 'close' ? undefined : { token, session: told };
    if (payload.draft === true) return { ok: true };
    const sent = sendSession(token, told);
    if (!session) sessionClosed();
    return sent;
  });
  bridge.answer('analytics', 'events', async (payload) => {
    const events = cleanEvents(payload.events);
    return events.length > 0 ? send(account.tokenFromPayload(payload), 'events', { events }) : { ok: false };
  });
  bridge.answer('analytics', 'broadcast', async (payload) => {
    const report = cleanBroadcast(payload.report);
    if (!report) return { ok: false };
    const token = account.tokenFromPayload(payload);
    if (payload.draft === true) {
      // The page of the earlier draft died before it could send the report itself.
      if (draft && draft.report.streamId !== report.streamId) sendDraft(draft);
      draft = { token, report };
      return { ok: true };
    }
    const isOfDraft = draft?.report.streamId === report.streamId;
    if (isOfDraft) draft = undefined;
    // At quit, the stream ends before the page does, and the page reports that as a failure.
    const isCutOff = isOfDraft && isQuitting() && report.endReason !== 'USER_STOPPED';
    return sendReport(token, isCutOff ? { ...report, endReason: 'app_closed' } : report);
  });

  /** Waits for the page, which closes its session last. */
  const goodbye = async (): Promise<void> => {
    await new Promise<void>((resolve) => {
      sessionClosed = resolve;
      if (!session) resolve();
    });
    await Promise.all(sending);
  };

  let cleaning: Promise<void> | undefined;
  const cleanUp = async () => {
    if (session) mainWindow.push(bridge.eventChannel('analytics', 'onQuit'));
    await Promise.race([goodbye(), pause(PAGE_WITHIN_MS, undefined)]);
    closeSession();
    if (draft) sendDraft(draft);
    draft = undefined;
    await Promise.race([Promise.all(sending), pause(QUIT_WAITS_MS - PAGE_WITHIN_MS, undefined)]);
  };

  return {
    /** The page sends its last report with the token that the service is about to revoke. */
    beforeLogout: () => Promise.race([goodbye(), pause(SIGN_OUT_WAITS_MS, undefined)]),
    /** Called twice at quit. Both callers wait for the same work. */
    cleanup: (): Promise<void> => (cleaning ??= cleanUp()),
  };
};
