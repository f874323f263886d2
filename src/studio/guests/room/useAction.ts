import { useState } from 'react';
import { wordsOf } from '../productionCalls';

/** Runs an action for a button. `key` names the running action, `error` says why the last one failed. */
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
