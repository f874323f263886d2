import type { VarNeloBridge } from '../../../bridge/mainWindow';
import { chosenDevice, type DeviceRecovery, type Devices } from '../capture';
import type { OnAir } from '../program';
import { isContributor } from '../remote';
import {
  type ChosenDevice,
  createArea,
  loadComputerSoundChoice,
  type Notices,
  patch,
  type Store,
  type StudioState,
  saveChosenMicrophone,
  watch,
} from '../runtime';
import { createChannelBook } from './channelBook';
import {
  COMPUTER_SOUND_CHANNEL,
  MASTER_CHANNEL,
  MICROPHONE_CHANNEL,
  type StudioAudioChannel,
  SYSTEM_AUDIO_CHANNEL,
} from './channels';
import { installConsoleTools } from './consoleTools';
import { openInputPreview } from './dialog/inputPreviewMeter';
import { type BusTap, createMasterMix } from './graph/masterMix';
import { createSoundInputs } from './graph/soundInputs';
import { followMissed } from './guard/followMissed';
import type { Missed } from './guard/missed';
import { isRoomClosed } from './guard/roomClosed';
import { createHearing } from './guests/createHearing';
import { createGuestChannels } from './guests/guestChannels';
import { createGuestGroupStore } from './guests/guestGroupStore';
import { relayOfChannel } from './guests/guestRelays';
import { followSeenGuests } from './guests/seenGuests';
import { createComputerSound } from './inputs/computerSound';
import { createDawChannels } from './inputs/dawChannels';
import { createDeviceChannels } from './inputs/deviceChannels';
import { followAudioProcessing } from './inputs/followAudioProcessing';
import type { InputTools } from './inputs/inputTools';
import { createMicrophone } from './inputs/microphone';
import { createMicrophoneReplacement } from './inputs/microphoneReplacement';
import { createProcessAudioCapture } from './inputs/processAudio';
import { createRouteGuard } from './inputs/routeGuard';
import { startAudioDebugMode } from './model/debugMode';
import { guestBusId, MASTER_BUS } from './model/routing';
import { isSilent } from './model/solo';
import { createEchoOutput } from './monitoring/echoOutput';
import { createMonitor } from './monitoring/monitor';
import { createRoutingRequest } from './routing/routingRequest';
import { createScreenSound } from './screen/screenSound';
import type { SoundOfShare } from './screen/shares';

const NEVER_DELETED = [MICROPHONE_CHANNEL, SYSTEM_AUDIO_CHANNEL, MASTER_CHANNEL];
const STILL_THE_OTHER =
  'This microphone could not be opened. It may be in use as another source. Your previous microphone is still on.';
const GESTURES = ['pointerdown', 'keydown', 'touchend'];
const LETTING_GO = ['pointerup', 'pointercancel'];

type Watched<State> = Pick<Store<State>, 'getState' | 'subscribe'>;
type Given = {
  store: Store<StudioState>;
  bridge: VarNeloBridge;
  page: Window;
  userId: string;
  onAir: Watched<OnAir>;
  /** The sources whose pictures arrive, by id. */
  captured: Watched<Readonly<Record<string, unknown>>>;
  /** The sound that a browser delivers with a shared screen or tab. */
  soundOfShare: SoundOfShare;
  devices: Pick<Devices, 'refreshDevices' | 'onScanned' | 'onPulled'>;
  recovery: Pick<DeviceRecovery, 'reportBusy' | 'recoverDroppedDevice'>;
  notices: Notices;
  addLog: (line: string) => void;
  /** Tells the service to hold back a guest's sound, so that nobody hears them, or to let it through. */
  holdGuest: (relayId: string, isHeld: boolean) => void;
  /** Takes a guest out of the picture in every scene, and tells them. */
  hideGuest: (relayId: string) => void;
  /** The page before this one died during a show, and left its channels. */
  isTakingOver: boolean;
};

/** All sound of a window: the inputs, the one mix, and what the operator hears of it. */
export const createSound = (given: Given) => {
  const { store, bridge, page, userId, onAir, captured, soundOfShare, devices, recovery, notices, addLog } = given;
  const ending = new AbortController();
  const { localStorage: storage, navigator } = page;
  const { mediaDevices } = navigator;
  const channels = createChannelBook(store);
  const inputs = createSoundInputs();
  const tools: InputTools = { store, channels, inputs, mediaDevices, storage, notices, addLog, ended: ending.signal };
  const routing = createRoutingRequest();
  const debugMode = startAudioDebugMode(storage, import.meta.env.DEV, addLog);
  const guestGroups = createGuestGroupStore(storage);
  const { hearing, expected, isHeardOnceLetIn, setChannelSend, openGroupsOf } = createHearing({
    store,
    channels,
    groups: guestGroups,
    userId,
  });
  const seenGuests = followSeenGuests({
    store,
    groups: guestGroups,
    onAir,
    hideGuest: given.hideGuest,
    hasBegun: given.isTakingOver,
  });
  const mix = createMasterMix({ store, inputs, hearing, onAir, debugMode, addLog });
  const monitor = createMonitor({ store, mix, addLog });
  const echo = createEchoOutput({ store, addLog });
  const stopEndingSolo = channels.endSoloWith(mix.heard, hearing);
  const missed = followMissed({ store, onAir, hearing: expected, groups: guestGroups, mix, inputs, notices, addLog });

  const guard = createRouteGuard(tools);
  const capture = bridge.processAudio && createProcessAudioCapture(bridge.processAudio, addLog);
  const { refreshDevices } = devices;
  const microphone = createMicrophone({ ...tools, guard, recovery, refreshDevices, hostLog: bridge.logs });
  const deviceChannels = createDeviceChannels({ ...tools, guard, recovery, refreshDevices });
  const dawChannels = createDawChannels({ ...tools, host: bridge.dawAudio });
  const computerSound = createComputerSound({ ...tools, capture });
  const reconcile = mix.reconcileBroadcastSources;
  const screenSound = createScreenSound({ ...tools, guard, capture, onAir, captured, soundOfShare, reconcile });
  const processing = followAudioProcessing({ ...tools, page, mix, microphone, deviceChannels });

  // Each production has its own channels. Their sources may have come or gone while the other one was open.
  const stopFollowingSystem = watch(
    store,
    ({ system }) => system,
    () => {
      microphone.tellState();
      deviceChannels.tellStates();
      computerSound.tellState();
    },
  );
  const stopFollowingDevices = devices.onScanned(() => {
    microphone.followDevices();
    deviceChannels.followDevices();
    monitor.retryFailed();
    screenSound.followDevices();
  });
  const stopEndingPulled = devices.onPulled(inputs.endDevices);
  // Only a scan of the devices shows whether the remembered microphone is there. The first scan may come before the
  // browser is allowed to open it.
  const stopAwaitingScan = devices.onScanned(async () => {
    if (await microphone.openAtLaunch(navigator.permissions)) stopAwaitingScan();
  });
  if (capture) computerSound.restoreSystemAudio(loadComputerSoundChoice(), given.isTakingOver);

  const unlock = () => {
    mix.resume();
    echo.resume();
    monitor.retryAfterGesture();
  };
  for (const gesture of GESTURES) page.addEventListener(gesture, unlock, { capture: true, signal: ending.signal });

  // A fader that disappears or is disabled while it is dragged never reports its last position. Save it here, or the
  // mix would differ from what the mixer shows.
  const keepSlidFaders = () => {
    for (const [name, gain] of mix.takeSlidFaders()) channels.update(name, { gain });
  };
  for (const end of LETTING_GO) page.addEventListener(end, keepSlidFaders, { capture: true, signal: ending.signal });

  const removeConsoleTools = installConsoleTools({
    page,
    store,
    mix,
    inputs,
    screenSound,
    deviceChannelNames: deviceChannels.names,
    addLoopbackSource: deviceChannels.actions.addLoopbackSource,
  });

  const choose = (chosenMicrophone: ChosenDevice, selectedMicrophoneId: string) => {
    saveChosenMicrophone(chosenMicrophone);
    patch(store, { chosenMicrophone, selectedMicrophoneId });
  };

  /** Selects the previous microphone again, which is still on, unless the operator has chosen another one meanwhile. */
  const tellOfRefusal = (refused: string, before: ChosenDevice) => {
    const running = microphone.openDeviceId();
    if (!running || store.getState().selectedMicrophoneId !== refused) return;
    choose(before, running);
    notices.showNoticeModal({ title: 'Microphone', text: STILL_THE_OTHER });
  };

  /**
   * Chooses the microphone of the Mic channel. An empty id means none. The previous one runs until the new one is open;
   * resolves to whether it is.
   */
  const setSelectedMicrophoneId = async (selectedMicrophoneId: string): Promise<boolean> => {
    const { microphones, chosenMicrophone } = store.getState();
    choose(chosenDevice(microphones, selectedMicrophoneId), selectedMicrophoneId);
    if (selectedMicrophoneId) {
      const isOpen = await microphone.startMicrophone(selectedMicrophoneId);
      if (!isOpen) tellOfRefusal(selectedMicrophoneId, chosenMicrophone);
      return isOpen;
    }
    microphone.stopMicrophone();
    updateChannel(MICROPHONE_CHANNEL, { muted: true, error: undefined });
    return false;
  };
  const replacement = createMicrophoneReplacement({ channels, open: setSelectedMicrophoneId });

  const updateChannel = (name: string, fields: Partial<StudioAudioChannel>): void => {
    channels.update(name, fields);
    if (name === MICROPHONE_CHANNEL && fields.muted !== undefined) replacement.forgetWish();
    const guest = fields.muted === undefined ? undefined : relayOfChannel(store.getState().relays, name);
    if (guest?.contributionId && isContributor(guest)) given.holdGuest(guest.id, fields.muted === true);
    if (name === MICROPHONE_CHANNEL && fields.muted === false && !microphone.isOpen())
      void microphone.startMicrophone();
  };

  return {
    levels: mix.levels,
    /** Who may hear each channel. */
    hearing,
    /** Who gets each channel now, since Vero does not show every picture. */
    heard: mix.heard,
    processing: processing.applied,
    /** For other areas whose sources have sound. Each source adds a channel and its input. */
    mixer: { channels, inputs, reconcile, holdMix: mix.ensureMasterMixGraph },
    guestGroups,
    /** The plug-ins in the DAWs of this computer; `undefined` before the first list. */
    dawInstances: dawChannels.instances,
    routingRequest: routing.request,
    isHeardOnceLetIn,
    attendMissed: missed.attend,
    isRoomClosed: () => isRoomClosed(hearing.getState().channels, onAir.getState().composition),
    openInputPreview: (deviceId: string, how?: { isUnprocessed: boolean }) =>
      openInputPreview(mediaDevices, mix, deviceId, how),
    /** A track of the master for one broadcast or recording. */
    tapMaster: (reason = 'master-tap'): BusTap => {
      const tap = mix.tapBus(MASTER_BUS, reason);
      if (!tap) throw new Error('The Master Mix is not ready yet.');
      return tap;
    },
    /** What a guest hears: everybody but themselves. `null` before they are admitted. */
    tapGuestBus: (guestId: string): BusTap | null => mix.tapBus(guestBusId(guestId), 'guest-return-feed'),
    /** Whether the microphone itself works, whatever its channel is set to. */
    microphone: { subscribe: inputs.subscribe, isOpen: microphone.isOpen },
    masterLevel: (): number => mix.levels.activity(MASTER_CHANNEL),
    /** Whether the faders and mutes let anything through. */
    carriesSound: (): boolean => {
      const { channels: all } = store.getState();
      const isOpen = (name: string) => !isSilent(all, name) && all[name]?.gain !== 0;
      return isOpen(MASTER_CHANNEL) && [...inputs.all().keys()].some(isOpen);
    },
    actions: {
      ...monitor.actions,
      ...routing.actions,
      ...deviceChannels.actions,
      ...dawChannels.actions,
      ...computerSound.actions,
      ...createGuestChannels({ ...tools, playerStarted: echo.name }),
      ...processing.actions,
      startMicrophone: microphone.startMicrophone,
      stopMicrophone: microphone.stopMicrophone,
      assignScreenShareAudioLoopback: screenSound.assignScreenShareAudioLoopback,
      setSelectedMicrophoneId,
      replaceMicrophone: replacement.replaceMicrophone,
      updateChannel,
      /**
       * Moves a fader that is being dragged. The change is heard at once but not saved; `updateChannel` saves it on
       * release.
       */
      slideFader: mix.slideFader,
      /** Takes all other channels off the broadcast. */
      setSoloed: (name: string, isOn: boolean): void => channels.setSolo(isOn ? name : undefined),
      moveGuest: seenGuests.moveGuest,
      setChannelSend,
      /** Undoes the key because of which these are not heard. Only faders are left to the operator. */
      letBeHeard: ({ because, channels: names }: Pick<Missed, 'because' | 'channels'>): void => {
        if (because === 'solo') channels.setSolo(undefined);
        else if (because === 'master-muted') updateChannel(MASTER_CHANNEL, { muted: false });
        else if (because === 'group') openGroupsOf(names);
        else if (because === 'routing') for (const name of names) setChannelSend(name, MASTER_BUS, true);
        else for (const name of names) updateChannel(name, { muted: false });
      },
      deleteAudioChannel: (name: string): void => {
        if (NEVER_DELETED.includes(name) || channels.get(name)?.removable === false) return;
        if (name === COMPUTER_SOUND_CHANNEL) computerSound.keepChoice(false);
        // If the production that is set aside has the channel, too, its source keeps running.
        if (!channels.isSetAside(name)) {
          if (name === COMPUTER_SOUND_CHANNEL) computerSound.actions.stopSystemAudio();
          deviceChannels.forget(name);
          inputs.set(name, null);
        }
        channels.remove(name);
      },
    },
    dispose: () => {
      ending.abort();
      stopEndingSolo();
      removeConsoleTools();
      stopAwaitingScan();
      stopEndingPulled();
      stopFollowingDevices();
      stopFollowingSystem();
      dawChannels.dispose();
      screenSound.dispose();
      processing.dispose();
      missed.dispose();
      monitor.dispose();
      echo.dispose();
      mix.dispose();
      seenGuests.dispose();
      inputs.dispose();
    },
  };
};
export type Sound = ReturnType<typeof createSound>;
export const useSound = createArea<Sound>('sound');
