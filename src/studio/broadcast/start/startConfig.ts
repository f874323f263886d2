import type { DeviceEntry } from '../../capture';
import { enabledBroadcastTargets } from '../../destinations';
import type { StudioState } from '../../runtime';
import type { OutputQuality } from '../../scenes';
import { normalizeStreamQuality, presetSize } from '../qualityPresets';
import { type EncoderFormat, type EncoderSupport, encoderLabels } from './encoderProbe';

const LONGEST_TITLE = 100;

export const veroQuality = (quality: OutputQuality): OutputQuality => ({
  ...normalizeStreamQuality(quality),
  fps: Math.min(60, Math.max(30, Number(quality.fps) || 30)),
  lowLatency: true,
  outputMode: 'Performance',
  encoder: quality.encoder || 'libx264',
});

export const encoderFormat = ({ resolution, orientation, videoBitrate, fps }: OutputQuality): EncoderFormat => ({
  ...presetSize(resolution, orientation),
  bitrate: videoBitrate * 1000,
  framerate: fps,
});

export const describeEncoder = ({ resolution, videoBitrate, audioBitrate }: OutputQuality, support: EncoderSupport) => {
  const { encoderPath, inputMode } = encoderLabels(support);
  const webCodecs = support.supported ? 'true' : `false (${support.reason})`;
  return `[encoder] resolution=${resolution} videoBitrate=${videoBitrate}kbps audioBitrate=${audioBitrate}kbps webCodecsH264=${webCodecs} encoderPath=${encoderPath} inputMode=${inputMode}`;
};

export const sentTitle = ({ streamTitle }: Pick<StudioState, 'streamTitle'>): string =>
  streamTitle.trim().slice(0, LONGEST_TITLE);

const labelOf = (devices: readonly DeviceEntry[], selectedId: string, otherwise: string): string =>
  devices.find(({ deviceId }) => deviceId === selectedId)?.label || otherwise;

/** Describes the production, as it was when the operator pressed GO VERO, for the host. */
export const buildOwnerIngestRequest = (state: StudioState, token: string, support: EncoderSupport) => {
  const { enabledDestinations, enabledRelays } = enabledBroadcastTargets(state.destinations, state.relays);
  const title = sentTitle(state);
  const quality = veroQuality(state.quality);
  const screenShare = state.screenShares.length > 0;
  const isPortrait = quality.orientation === 'portrait';
  return {
    mock: false,
    token,
    userToken: token,
    streamId: state.veroStreamId || `desktop-${Date.now()}`,
    streamTitle: title,
    title,
    quality,
    isLandscape: !isPortrait,
    previewInputFps: quality.fps,
    previewCanvas: isPortrait ? { width: 540, height: 960 } : { width: 960, height: 540 },
    destinations: enabledDestinations,
    relays: enabledRelays,
    selectedCamera: labelOf(state.cameras, state.selectedCameraId, 'Default Camera'),
    selectedMicrophone: labelOf(state.microphones, state.selectedMicrophoneId, 'Default Microphone'),
    selectedSpeaker: labelOf(state.speakers, state.selectedSpeakerId, 'Default Output'),
    camera: state.cameraSources.some(({ enabled }) => enabled),
    activeScene: state.activeScene,
    cameraBox: state.cameraBox,
    channels: state.channels,
    user: state.user,
    watermark: null,
    selectedDesktopSource: null,
    broadcastSource: state.broadcastSource === 'external' ? 'studio_software' : 'studio_desktop',
    screenShare,
    sourceType: screenShare ? 'screen' : 'camera',
    studioSystem: state.system === 'varbinar' ? 'varbinar' : 'varnelo',
    inputMode: 'webrtc-whip',
    audioInputMode: encoderLabels(support).audioInputMode,
    audioSampleRate: 48_000,
    audioChannels: 2,
    avSyncCorrectionMs: 0,
    transport: 'webrtc',
    inputProtocol: 'whip',
  };
};
