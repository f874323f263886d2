/*
 * Holds back the view of the workspace in two stages. Until the startup phase is 'ready', only the
 * preparing screen is rendered and the children are not mounted. Then the children mount beneath a
 * cover, while a timer passes the state and the device status to a stage watch until that reports
 * the stage as settled.
 */
import { type ReactNode, useEffect, useState } from 'react';
import { StudioPreparingScreen } from '../../../features/auth/screens/StudioPreparingScreen';
import { type StudioState, useStudio, useStudioStore } from '../../runtime';
import { useCanvas } from '../../scenes';
import { createStageWatch } from './stageSettling';

const CHECK_EVERY_MS = 100;

/** A saved camera or screen has not returned yet. */
const isWaitingForDevices = (
  { cameraSources, screenShares }: StudioState,
  streamOf: (cameraId: string) => MediaStream | null,
): boolean =>
  cameraSources.some(
    ({ id, enabled, deviceId }) =>
      enabled !== false && deviceId && streamOf(id)?.getVideoTracks()[0]?.readyState !== 'live',
  ) || screenShares.some((share) => share.visible !== false && 'unresolved' in share && share.unresolved === true);

/**
 * Goes from false to true once and is not set back. The state is read from the store at each tick,
 * so changes in between cause no render here.
 */
const useStageSettled = (isReady: boolean): boolean => {
  const store = useStudioStore();
  const actions = useCanvas().actions;
  const [isSettled, setSettled] = useState(false);
  useEffect(() => {
    if (!isReady || isSettled) return;
    const check = createStageWatch(performance.now());
    const timer = setInterval(() => {
      const state = store.getState();
      if (check(performance.now(), state, isWaitingForDevices(state, actions.getCameraStream))) setSettled(true);
    }, CHECK_EVERY_MS);
    // Settling changes a dependency, so this cleanup stops the timer and the effect then returns
    // early. Unmounting stops it as well.
    return () => clearInterval(timer);
  }, [store, actions, isReady, isSettled]);
  return isSettled;
};

const Preparing = () => (
  <StudioPreparingScreen description="Validating your session and preparing connected services." />
);

/** Covers the workspace until its sources have started and stopped moving. The cover never returns. */
export const StudioSettlingGate = ({ children }: { children: ReactNode }) => {
  const isReady = useStudio(({ startupPhase }) => startupPhase === 'ready');
  const isSettled = useStageSettled(isReady);
  if (!isReady) return <Preparing />;
  return (
    <>
      {children}
      {!isSettled && (
        <div className="cover">
          <Preparing />
        </div>
      )}
    </>
  );
};
