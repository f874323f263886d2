/*
 * Opens inputs without speech processing and turns down a track that belongs to another device or
 * to the active microphone. It answers from live state: the Mic's current track, the store, and
 * the `claims` map, which is handed out so that its entries come from callers.
 */
import { freeMicrophones } from '../../capture';
import type { StudioState } from '../../runtime';
import { MICROPHONE_CHANNEL } from '../channels';
import { audioInterfaceConstraints } from './audioProcessing';
import type { InputTools } from './inputTools';
import { deviceIdOf, openAudioDevice } from './openDevice';

const OTHER_DEVICE =
  'The selected input could not be captured directly (the system returned a different device). Enable Loopback in the interface control software, then try again.';
const IS_MICROPHONE =
  'That input is your active microphone. Pick a different Audio Interface / Loopback input so the microphone and interface stay independent.';

/** Keeps one device from being both the microphone and another input: it would be heard twice. */
export const createRouteGuard = ({ store, inputs, mediaDevices, addLog }: InputTools) => {
  // Keys that were already logged, so repeated attempts with the same device add one line and not
  // many.
  const told = new Set<string>();
  /** The devices that carry the sound of shared screens, by channel. */
  const claims = new Map<string, string>();

  const prevented = (key: string, what: string) => {
    if (!told.has(key)) addLog(`[route-guard] ERROR prevented an invalid cross-route: ${what}`);
    told.add(key);
  };
  const isMicrophone = (deviceId: string): boolean => {
    const track = inputs.get(MICROPHONE_CHANNEL)?.track;
    // A track that reports no device id is judged by the selected microphone's id instead. Without
    // a Mic track, no device counts as the microphone.
    return track !== undefined && deviceId === (deviceIdOf(track) || store.getState().selectedMicrophoneId);
  };

  /** Whether a channel other than the Mic uses the device or waits for it. */
  const isClaimed = (deviceId: string): boolean => {
    const state = store.getState();
    const isAmong = (devices: StudioState['microphones']) => devices.some((device) => device.deviceId === deviceId);
    // A listed microphone that is not among the free ones is in use or awaited. A device missing
    // from the list counts only through `claims`.
    return [...claims.values()].includes(deviceId) || (isAmong(state.microphones) && !isAmong(freeMicrophones(state)));
  };

  return {
    claims,
    prevented,
    isMicrophone,
    // An empty id names no device, so it is never claimed.
    isClaimed: (deviceId: string): boolean => deviceId !== '' && isClaimed(deviceId),
    /** Opens a device without any processing for speech. */
    captureLoopbackInput: async (deviceId: string): Promise<MediaStreamTrack> => {
      const track = await openAudioDevice(mediaDevices, audioInterfaceConstraints(deviceId));
      const actual = deviceIdOf(track);
      // Ids are compared only when both are known: asking for 'a' and getting 'b' is a mismatch,
      // while asking for '' accepts what the system picks, unless that is the microphone.
      const isAnother = deviceId !== '' && actual !== '' && actual !== deviceId;
      if (!isAnother && !isMicrophone(actual)) return track;
      // Stops the track ahead of both errors, since the caller gets no track that it could stop.
      track.stop();
      if (isAnother) throw new Error(OTHER_DEVICE);
      prevented(
        `loopback->mic:${actual}`,
        'the Loopback capture resolved to the active microphone device, so it was rejected. Pick a different Audio Interface / Loopback input; the microphone is unchanged.',
      );
      throw new Error(IS_MICROPHONE);
    },
  };
};
export type RouteGuard = ReturnType<typeof createRouteGuard>;
