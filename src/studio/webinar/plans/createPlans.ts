/*
 * Keeps the account's list of scheduled webinars in a store and passes changes on to the service.
 * The list is only ever replaced whole, by a refresh. Scheduling starts such a refresh itself,
 * whereas cancelling does not.
 */
import type { PlannedWebinar } from '../../../../bridge/guests/production';
import { createStore, patch } from '../../../store';
import { asksForNickname, type Guests, type InviteNeeds, oneMore, wordsOf } from '../../guests';

type Given = { ask: Guests['ask']; askForNickname: InviteNeeds['askForNickname'] };
type Plan = { title: string; scheduledFor: string; durationMinutes: number };

/** The scheduled webinars of the account, which the service keeps. */
export const createPlans = ({ ask, askForNickname }: Given) => {
  const plans = createStore<{ planned: readonly PlannedWebinar[] }>({ planned: [] });
  const refresh = oneMore(async () => {
    const { webinars } = await ask('listScheduledWebinars', {});
    patch(plans, { planned: webinars });
  });
  return {
    store: plans,
    /** If the service does not answer, the known list stays. */
    refresh: () => refresh().catch(() => {}),
    // Searches only the list read last, so it finds nothing before the first refresh has
    // succeeded.
    find: (productionId: string) => plans.getState().planned.find(({ production }) => production.id === productionId),
    cancel: async ({ production }: PlannedWebinar): Promise<void> => {
      // The entry stays in the store until the next refresh.
      await ask('end', { productionId: production.id });
    },
    /** Returns the link of the new webinar. */
    schedule: async (plan: Plan): Promise<string> => {
      const { link } = await ask('scheduleWebinar', plan).catch(async (failure) => {
        // Only a refusal that asks for a nickname is handled here. Any other failure goes to the
        // caller unchanged.
        if (!asksForNickname(wordsOf(failure, ''))) throw failure;
        // Waits until the host has given a nickname. Cancelling rejects with the service's first
        // failure, so the caller reports that one.
        await new Promise<void>((onReady, cancelled) =>
          askForNickname({ actionLabel: 'Schedule', onReady, onCancel: () => cancelled(failure) }),
        );
        // The catch does not cover this second attempt, so another refusal reaches the caller
        // without a new prompt.
        return ask('scheduleWebinar', plan);
      });
      // Not awaited, and its failure is dropped: the webinar is already scheduled, and an
      // unreadable list must not make it look failed.
      void refresh().catch(() => {});
      if (!link) throw new Error('The webinar could not be scheduled. Try again.');
      return link.universalLink;
    },
  };
};
