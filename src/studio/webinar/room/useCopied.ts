import { useEffect, useState } from 'react';
import { wordsOf } from '../../guests';

const SHOWN_MS = 1600;

/** For buttons that copy something: says for a moment that it worked, or why not. `key` tells several buttons apart. */
export const useCopied = () => {
  const [outcome, setOutcome] = useState({ key: '', error: '', number: 0 });
  useEffect(() => {
    if (!outcome.key || outcome.error) return;
    const timer = setTimeout(setOutcome, SHOWN_MS, { key: '', error: '', number: 0 });
    return () => clearTimeout(timer);
  }, [outcome]);
  return {
    isCopied: (key = 'link') => outcome.key === key && !outcome.error,
    error: outcome.error,
    /** `copy` resolves to false if the operator has cancelled. */
    run: async (copy: () => Promise<unknown>, key = 'link') => {
      setOutcome({ key: '', error: '', number: 0 });
      try {
        if ((await copy()) === false) return;
        setOutcome(({ number }) => ({ key, error: '', number: number + 1 }));
      } catch (failure) {
        const error = wordsOf(failure, 'The link could not be copied.');
        setOutcome(({ number }) => ({ key, error, number: number + 1 }));
      }
    },
  };
};
