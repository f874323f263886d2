import type { VarNeloBridge } from '../../../bridge/mainWindow';
import { type Store, watch } from '../../store';
import type { StudioState } from '../runtime';
import { isHostMuted } from '../sound';
import { oneMore } from './oneMore';
import { leadsProduction, openProductionId } from './state';

/** Each report makes every Studio of the production read its list again, including this one. */
const REPORTS_EVERY_MS = 1000;

type Given = { store: Store<StudioState>; host: VarNeloBridge['production']; token: () => string };

/** The production to report for; empty if another Studio leads it. */
const speaksFor = (state: StudioState): string => (leadsProduction(state) ? openProductionId(state) : '');

/** Tells guests whether the host is muted. A failed report is not repeated. */
export const reportHostMicrophone = ({ store, host, token }: Given): (() => void) => {
  const newsIn = (state: StudioState) => speaksFor(state) && `${speaksFor(state)} ${isHostMuted(state)}`;
  let told = '';
  let isOver = false;

  const report = oneMore(async () => {
    const state = store.getState();
    const news = newsIn(state);
    if (isOver || news === told) return;
    told = news;
    if (!news) return;
    const request = { token: token(), productionId: speaksFor(state), micMuted: isHostMuted(state) };
    await host?.setHostMic?.(request).catch(() => {});
    await new Promise((rested) => setTimeout(rested, REPORTS_EVERY_MS));
  });
  report();
  const stopWatching = watch(store, newsIn, report);
  return () => {
    isOver = true;
    stopWatching();
  };
};
