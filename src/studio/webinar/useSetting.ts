import { useState } from 'react';
import { wordsOf } from '../guests';

/** Something that is so when the service has agreed. Until then the control shows what was so before. */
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
