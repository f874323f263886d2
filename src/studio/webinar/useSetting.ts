import { useState } from 'react';
import { wordsOf } from '../guests';

/** For a control whose change counts once the service has confirmed it. Until then, show the old value. */
export const useSetting = <Given extends unknown[]>(change: (...given: Given) => Promise<unknown>) => {
  const [outcome, setOutcome] = useState({ isSaving: false, error: '' });
  return {
    ...outcome,
    set: async (...given: Given): Promise<void> => {
      setOutcome({ isSaving: true, error: '' });
      const error = await change(...given).then(
        () => '',
        (failure) => wordsOf(failure, 'The service did not answer. Try again.'),
      );
      setOutcome({ isSaving: false, error });
    },
  };
};
