/*
 * Renews the session once when a screen opens and compares the gate of the new token with the one
 * the screen was opened for. A different gate moves the operator on; everything else, including a
 * failed call, reports that the step is still needed.
 */
import { useEffect, useRef } from 'react';
import type { GivenSession } from './operatorSession';
import { type RegistrationGate, resolveRegistrationGate } from './registrationGate';
import type { StudioSession } from './studioSession';

/** Checks once if this step was already done on another device, and then continues without a click. */
export const usePassedElsewhere = (
  gate: RegistrationGate,
  session: StudioSession,
  onPassed: (session: GivenSession) => void,
  onStillNeeded: () => void = () => {},
): void => {
  // Holds the values of the first render, so later renders neither repeat the check nor change its
  // callbacks.
  const opened = useRef({ gate, session, onPassed, onStillNeeded });

  useEffect(() => {
    const { gate, session, onPassed, onStillNeeded } = opened.current;
    let isGone = false;
    const ask = async () => {
      const refreshSession = window.varnelo?.auth?.refreshSession;
      const answer = refreshSession && (await refreshSession().catch(() => undefined));
      // The screen may have closed during the call; neither callback may run then.
      if (isGone) return;
      if (!answer?.ok || !answer.token || resolveRegistrationGate(answer.token) === gate) return onStillNeeded();
      onPassed({ token: answer.token, user: answer.user ?? session.user });
    };
    ask();
    return () => {
      isGone = true;
    };
  }, []);
};
