import type { PlannedWebinar } from '../../../../bridge/production';
import { createStore, patch } from '../../../store';
import { type Guests, oneMore } from '../../guests';

/** Webinars that are planned ahead, as the service has them. */
export const createPlans = (ask: Guests['ask']) => {
  const plans = createStore<{ planned: readonly PlannedWebinar[] }>({ planned: [] });
  const refresh = oneMore(async () => {
    const { webinars } = await ask('listScheduledWebinars', {});
    patch(plans, { planned: webinars });
  });
  return {
    store: plans,
    /** The list that is there stays when the service does not answer. */
    refresh: () => refresh().catch(() => {}),
    find: (productionId: string) => plans.getState().planned.find(({ production }) => production.id === productionId),
    cancel: async ({ production }: PlannedWebinar): Promise<void> => {
      await ask('end', { productionId: production.id });
    },
    /** Gives the link that can be sent right away. */
    schedule: async (plan: { title: string; scheduledFor: string; durationMinutes: number }): Promise<string> => {
      const { link } = await ask('scheduleWebinar', plan);
      void refresh().catch(() => {});
      if (!link) throw new Error('The webinar could not be scheduled. Try again.');
      return link.universalLink;
    },
  };
};
