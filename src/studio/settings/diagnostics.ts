/*
 * Reduces the studio state to an indented JSON text: devices become counts, and a destination
 * keeps its platform, or its type when the platform is empty, and its on/off flag.
 */
import { appVersion } from '../../config/serverEnvironment';
import type { StudioCapabilities } from '../../config/studioCapabilities';
import type { StudioState } from '../runtime';

/** A short summary for support, without account, tokens, stream keys or addresses. */
export const describeStudio = (state: StudioState, { runtime }: Pick<StudioCapabilities, 'runtime'>): string => {
  const { resolution, fps, encoder } = state.quality;
  // Fields are picked one by one, not spread, so a field added to the state later stays out.
  const summary = {
    app: 'VarNelo Studio',
    version: appVersion,
    runtime,
    online: state.networkHealth.online,
    quality: { resolution, fps, encoder },
    devices: {
      cameras: state.cameras.length,
      microphones: state.microphones.length,
      speakers: state.speakers.length,
    },
    destinations: state.destinations.map(({ platform, type, enabled }) => ({ platform: platform || type, enabled })),
    vero: state.isVero,
    recording: state.isRecordingLocal,
  };
  return JSON.stringify(summary, null, 2);
};
