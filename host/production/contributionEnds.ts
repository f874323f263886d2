import { normalizeAxiosError } from '../api/failures';
import { type Fields, fieldsOf, textOf } from '../api/reading';
import type { ServerClients } from '../api/serverClients';
import type { ProductionLog } from '../logging/productionLog';
import { createOpenAtService } from '../shutdown/openAtService';

const idOf = (answer: unknown): string => textOf(fieldsOf(fieldsOf(answer).contribution).id);

type Given = {
  clients: Pick<ServerClients, 'userAxios'>;
  currentToken: () => string;
  log: Pick<ProductionLog, 'info' | 'warn'>;
};

/**
 * The Studio's part in somebody else's show ends with its page. Unlike a broadcast it does not come back by itself: the
 * host would look at a frozen picture meanwhile.
 */
export const createContributionEnds = ({ clients, currentToken, log }: Given) => {
  const open = createOpenAtService<undefined>({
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
  const endAll = () => open.endAll(currentToken());
  return {
    keep: <Answer>(joining: Promise<Answer>) => open.keep(joining, idOf, undefined),
    afterLeaving: async <Answer extends { ok: boolean }>(leaving: Promise<Answer>, asked: Fields): Promise<Answer> => {
      const answer = await leaving;
      if (answer.ok) open.forget(textOf(asked.contributionId));
      return answer;
    },
    endAll,
    endForSignOut: open.endForSignOut,
  };
};
