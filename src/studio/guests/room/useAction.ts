import { useState } from 'react';
import { wordsOf } from '../productionCalls';

/** What the operator has started last. Its button waits for the service, and says what has failed. */
export const useAction = (failureText: string) => {
  const [action, setAction] = useState({ key: '', error: '' });
  const run = async (key: string, work: () => Promise<unknown>): Promise<void> => {
    setAction({ key, error: '' });
    try {
      await work();
      setAction({ key: '', error: '' });
    } catch (failure) {
      setAction({ key: '', error: wordsOf(failure, failureText) });
    }
  };
  return { ...action, run };
};
export type Run = ReturnType<typeof useAction>['run'];
