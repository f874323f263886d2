/*
 * Opens an input device as the sound of the shared screens, registers it as an origin and
 * remembers the choice. Opening takes time, so `assign` checks its conditions before the capture
 * and again after it, and stops a track that is no longer wanted. The claim in the guard records
 * which device is in use. If the track ends by itself, it is marked as lost, and `followDevices`
 * may then open the saved device again once it is listed.
 */
import { loadScreenShareLoopbackSelection, saveScreenShareLoopbackSelection } from '../../runtime';
import { SYSTEM_AUDIO_CHANNEL } from '../channels';
import { deviceInput } from '../graph/soundInputs';
import type { InputTools } from '../inputs/inputTools';
import { describeAudioInputError, deviceIdOf, formatOf } from '../inputs/openDevice';
import type { RouteGuard } from '../inputs/routeGuard';
import { LOOPBACK } from './shares';
import type { SoundSwitch } from './soundSwitch';

const IS_MICROPHONE =
  'That device is currently your Microphone. Pick a different input for Screen Share audio so the mic stays independent.';

type Given = InputTools & {
  guard: RouteGuard;
  origins: SoundSwitch;
  /** The origins that have stopped by themselves. */
  lost: Set<string>;
  hasShares: () => boolean;
  changed: () => void;
};

/**
 * An input device that the operator has assigned as the sound of all shared screens. The choice is kept when the shares
 * end.
 */
export const createAssignedLoopback = (given: Given) => {
  const { store, guard, origins, lost, hasShares, changed, notices, addLog, ended } = given;
  // Counts the attempts to open a device. If a second one starts while the first is waiting, the
  // first finds a different number and stops its track.
  let generation = 0;
  const say = (line: string) => addLog(`[screen-share-audio] ${line}`);
  // Returns nothing, so after a failed capture `track` is undefined and `assign` ends there.
  const refuse = (text: string) => {
    say(text);
    notices.showNoticeModal({ title: SYSTEM_AUDIO_CHANNEL, text });
  };
  const deviceInUse = () => guard.claims.get(SYSTEM_AUDIO_CHANNEL);

  const assign = async (deviceId: string, label = ''): Promise<void> => {
    if (!hasShares())
      return say('no active Screen Share - add a screen first (or add this input as an Audio Interface).');
    if (guard.isMicrophone(deviceId)) return refuse(IS_MICROPHONE);
    if (deviceInUse() === deviceId)
      return say(`"${label.trim() || 'Loopback'}" is already routed as Screen Share Audio.`);
    const mine = ++generation;
    const track = await guard.captureLoopbackInput(deviceId).catch((error) => refuse(describeAudioInputError(error)));
    if (!track) return;
    // While the capture was pending, a newer attempt may have started, the shares may have ended
    // or everything may have been shut down. The track has no owner yet, so it must be stopped
    // here.
    if (mine !== generation || !hasShares() || ended.aborted) return track.stop();
    origins.add(LOOPBACK, {
      ...deviceInput(track),
      // Releases the claim together with the track; otherwise the same device would be refused
      // later as already routed.
      stop: () => {
        track.stop();
        guard.claims.delete(SYSTEM_AUDIO_CHANNEL);
      },
    });
    lost.delete(LOOPBACK);
    // Set after `add`, because the `stop` of an earlier loopback deletes the claim under this same
    // key.
    guard.claims.set(SYSTEM_AUDIO_CHANNEL, deviceId);
    track.addEventListener('ended', () => {
      // A track that has been replaced may still end later. It must not remove its successor.
      if (origins.get(LOOPBACK)?.track !== track) return;
      lost.add(LOOPBACK);
      origins.remove(LOOPBACK);
      say(
        `loopback track ended - Screen Share Audio disconnected. cleanupReason=loopback-track-ended trackId=${track.id}`,
      );
      changed();
    });
    // Saved only after success, so a device that fails to open does not replace the earlier
    // choice.
    saveScreenShareLoopbackSelection({ deviceId, label: label.trim() || SYSTEM_AUDIO_CHANNEL });
    changed();
    const { sides, rate } = formatOf(track);
    say(
      `routed Loopback → "Screen Share Audio" [screen-audio]. selectedDeviceId=${deviceId || '(default)'} returnedDeviceId=${deviceIdOf(track) || '?'} trackId=${track.id} settings=${sides}/${rate}Hz hasTrack=true channelType=screen-audio (not Mic).`,
    );
  };

  const restoreSaved = () => {
    const saved = loadScreenShareLoopbackSelection();
    if (!saved || deviceInUse() === saved.deviceId) return;
    say(`restoring saved Loopback "${saved.label || SYSTEM_AUDIO_CHANNEL}"`);
    void assign(saved.deviceId, saved.label);
  };

  return {
    assign,
    deviceInUse,
    restoreSaved,
    // Acts only after the loopback was lost by itself, and only if the saved device is among the
    // microphones again. Without a saved choice, `wanted` is undefined and matches no device.
    followDevices: () => {
      const wanted = loadScreenShareLoopbackSelection()?.deviceId;
      if (lost.has(LOOPBACK) && store.getState().microphones.some(({ deviceId }) => deviceId === wanted))
        restoreSaved();
    },
  };
};
