/*
 * Joins a mixer's controls and views to the studio state and the sound object. Changes go out
 * through the controller, and the models are built from what the hooks read. `useCanonicalMixer`
 * returns both together, while the smaller hooks serve a view that needs just one part.
 */
import { useMemo } from 'react';
import { useStore } from '../../../store';
import type { Level } from '../../../ui';
import { useStudio } from '../../runtime';
import { type Sound, useSound } from '../createSound';
import { buildMixerViewModel, buildMonitoringModel } from './mixerViewModel';

/** The actions of a mixer's controls. None of them touches the audio graph, which follows the state. */
const createMixerController = ({ actions, levels }: Sound) => ({
  // The level is read at the time of the call and is not part of the view model, so a meter has to
  // ask again for each new reading.
  readLevel: (key: string, side?: number): Level => levels.read(key, side),
  slideGain: actions.slideFader,
  setGain: (key: string, gain: number) => actions.updateChannel(key, { gain }),
  setMuted: (key: string, muted: boolean) => actions.updateChannel(key, { muted }),
  setSoloed: actions.setSoloed,
  setListen: (key: string, listen: boolean) => actions.updateChannel(key, { listen }),
  enableDesktop: actions.startSystemAudio,
  setMonitoring: actions.setMonitoringEnabled,
  setMonitorOutput: actions.setSelectedSpeakerId,
  setSend: actions.setChannelSend,
  openRouting: actions.openRouting,
});
export type MixerController = ReturnType<typeof createMixerController>;

export const useMixerController = (): MixerController => {
  const sound = useSound();
  // The controller stays the same object as long as `sound` does, so effects and memoized views
  // that depend on it do not run again.
  return useMemo(() => createMixerController(sound), [sound]);
};

/**
 * Each field has a selector of its own, because a selector that put them into an object would
 * return a new reference on each call.
 */
export const useMonitoring = () =>
  buildMonitoringModel({
    speakers: useStudio((state) => state.speakers),
    selectedSpeakerId: useStudio((state) => state.selectedSpeakerId),
    monitoringEnabled: useStudio((state) => state.monitoringEnabled),
    outputMonitoring: useStudio((state) => state.outputMonitoring),
  });

export const useCanonicalMixer = () => {
  const sound = useSound();
  const relays = useStudio((state) => state.relays);
  const hearing = useStore(sound.hearing, (all) => all);
  const heard = useStore(sound.heard, (all) => all);
  // The memo compares references, so a change made inside one of these objects, without replacing
  // it, would leave the mixer showing old values.
  const model = useMemo(() => buildMixerViewModel({ relays, hearing }, heard), [relays, hearing, heard]);
  return { model, monitoring: useMonitoring(), controller: useMixerController() };
};
