import { type Fields, fieldsOf, textOf } from '../../bridge/reading';
import { normalizeAxiosError } from '../api/failures';
import type { ServerClients } from '../api/serverClients';
import type { HostLog } from '../hostLog/hostLog';
import { createOpenAtService } from '../shutdown/openAtService';

const idOf = (answer: unknown): string => textOf(fieldsOf(fieldsOf(answer).contribution).id);

const FORBIDDEN = 403;
const isOver = ({ ok, status, contribution }: Fields): boolean => {
  const { endedReason, status: state } = fieldsOf(contribution);
  return ok === true ? Boolean(endedReason) || state === 'revoked' : status === FORBIDDEN;
};

type Given = {
  clients: Pick<ServerClients, 'userAxios'>;
  currentToken: () => string;
  powerSave: { start: () => void; stop: () => void };
  log: Pick<HostLog, 'info' | 'warn'>;
};

/**
 * Ends the Studio's contribution to somebody else's show together with its page. Unlike a broadcast, it does not resume
 * by itself, because the host would see a frozen picture meanwhile.
 */
export const createContributionEnds = ({ clients, currentToken, powerSave, log }: Given) => {
  const open = createOpenAtService<object>({
    end: async (id, _kept, token) => {
      try {
        const path = `productions/contributions/${encodeURIComponent(id)}/disconnect`;
        await clients.userAxios(path, { method: 'POST', token, isWaitedFor: true });
        log.info('shutdown', `[shutdown] contribution ${id} ended at the service.`);
      } catch (failure) {
        const reason = normalizeAxiosError(failure);
        log.warn('shutdown', `[shutdown] contribution ${id} could not be ended: ${reason}`);
      }
    },
  });
  /** Keeps the computer awake while it contributes to somebody's show. */
  const stayAwake = () => (open.isEmpty() ? powerSave.stop() : powerSave.start());
  const endAll = () => open.endAll(currentToken()).finally(stayAwake);
  return {
    keep: <Answer>(joining: Promise<Answer>) => open.keep(joining, idOf, () => ({})).finally(stayAwake),
    /** Forgets a contribution that has ended, whether the page or the service ended it. */
    follow: async <Answer>(asking: Promise<Answer>, asked: Fields): Promise<Answer> => {
      const answer = await asking;
      if (isOver(fieldsOf(answer))) open.forget(textOf(asked.contributionId));
      stayAwake();
      return answer;
    },
    endAll,
    endForSignOut: (token: string) => open.endForSignOut(token).finally(stayAwake),
  };
};
