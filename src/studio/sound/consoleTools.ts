/*
 * Puts diagnostic functions on the window object, where a developer can call them by name. Some
 * are passed straight through from the mix, the devices and the screen sound; two build a report
 * from the store, the mix and the inputs. The reports read their sources at the moment of the
 * call, so each call gives a fresh snapshot and changes no channel.
 */
import type { Store, StudioState } from '../runtime';
import { COMPUTER_SOUND_CHANNEL, MASTER_CHANNEL, MICROPHONE_CHANNEL, SYSTEM_AUDIO_CHANNEL } from './channels';
import type { MasterMix } from './graph/masterMix';
import type { SoundInputs } from './graph/soundInputs';
import type { ScreenSound } from './screen/screenSound';

type Given = {
  page: Window;
  store: Store<StudioState>;
  mix: MasterMix;
  inputs: SoundInputs;
  screenSound: ScreenSound;
  /**
   * A function, not a list, so that a report shows the names at the time of the call.
   */
  deviceChannelNames: () => string[];
  addLoopbackSource: (deviceId: string, label?: string) => Promise<void>;
};

/** Adds functions for developers to the page's console. Returns a function that removes them. */
export const installConsoleTools = ({ page, store, mix, inputs, screenSound, ...given }: Given) => {
  const tools = {
    varneloSessionReport: mix.sessionReport,
    __addAudioInterface: given.addLoopbackSource,
    __addScreenShareAudioLoopback: screenSound.assignScreenShareAudioLoopback,

    // Sets what the state says about the screen's sound beside what the inputs and the mix really
    // carry.
    __screenShareAudioDiag: () => {
      const { activeScreenShares, loopbackDeviceId, loopbackTrack: track } = screenSound.describe();
      const { channels } = store.getState();
      const channel = channels[SYSTEM_AUDIO_CHANNEL];
      // Before the mix has an engine this is an empty list, so the route counts below are 0.
      const routes = [...(mix.engine()?.channels.values() ?? [])];
      // The browser reports which device it really opened. Comparing it with the selected id shows
      // whether another one was delivered.
      const { deviceId: returnedDeviceId, channelCount, sampleRate } = track?.getSettings() ?? {};
      const loopback = { selectedDeviceId: loopbackDeviceId, returnedDeviceId, channelCount, sampleRate };
      return {
        activeScreenShares,
        loopback: track ? { ...loopback, trackId: track.id, readyState: track.readyState } : null,
        hasTrack: inputs.get(SYSTEM_AUDIO_CHANNEL)?.isProducing() ?? false,
        computerSound: inputs.get(COMPUTER_SOUND_CHANNEL) !== undefined,
        classifiedType: channel?.type ?? null,
        channelName: channel ? SYSTEM_AUDIO_CHANNEL : null,
        channelAttached: channel?.connected ?? false,
        micType: channels[MICROPHONE_CHANNEL]?.type,
        masterScreenAudioRouteCount: routes.filter(({ type }) => type === 'screen-audio').length,
        masterTotalRoutes: routes.length,
        duplicateRejections: mix.engine()?.diagnostics().duplicateRejectionCount ?? 0,
        meters: {
          screenShareAudio: mix.levels.read(SYSTEM_AUDIO_CHANNEL).level,
          mic: mix.levels.read(MICROPHONE_CHANNEL).level,
          master: mix.levels.read(MASTER_CHANNEL).level,
        },
      };
    },

    // Lists the channels with ids cut to 10 characters. A channel without a type, such as Mic by
    // default, appears as 'core'.
    __audioChannelsDiag: () => {
      const { activeScreenShares, loopbackDeviceId, loopbackTrack: track } = screenSound.describe();
      return {
        channels: Object.entries(store.getState().channels).map(([name, { type = 'core', connected, sourceId }]) => ({
          name,
          type,
          connected,
          sourceId: sourceId?.slice(0, 10),
        })),
        manualStreamKeys: given.deviceChannelNames(),
        screenShareLoopback: track
          ? { deviceId: loopbackDeviceId?.slice(0, 10), live: track.readyState === 'live' }
          : null,
        activeScreenShares,
        micStream: inputs.get(MICROPHONE_CHANNEL) !== undefined,
      };
    },
  };
  // Overwrites properties of the same name on the page.
  Object.assign(page, tools);
  return () => {
    // The names come from the same object that was installed, so a tool added above is removed
    // without further work here.
    for (const name of Object.keys(tools)) Reflect.deleteProperty(page, name);
  };
};
