const GRACE_MS = 5000;
const SPEECH_THRESHOLD = 0.018;
const SPEECH_SUSTAIN_MS = 1200;
const HINT_COOLDOWN_MS = 10_000;

export type AudioGuardSnapshot = {
  isVero: boolean;
  /** The audience, or guests before the show. */
  hasListeners: boolean;
  masterMuted: boolean;
  masterPipelineUp: boolean;
  /** The graph is running. */
  pcmFlowing: boolean;
  /** The channels that should have sound. */
  channels: { name: string; muted: boolean; gainZero: boolean; producing: boolean }[];
  /** The level of the voice that should be heard but is not; 0 if there is none. */
  micActivityPreMute: number;
};

type SilenceWarning = {
  detail: string;
  stage: 'master-output' | 'capture' | 'mixer';
  source?: string;
  /** Other sources are still heard. */
  isPartial?: boolean;
};

/** The heading of the warning. */
export const silenceTitle = ({ source, isPartial }: Pick<SilenceWarning, 'source' | 'isPartial'>): string =>
  isPartial ? `"${source}" is no longer reaching the live broadcast` : 'No audio is reaching the live broadcast';

/** Finds silence that nobody intended. A mute by the operator is intended, and a quiet room is no problem. */
const findProblem = (snapshot: AudioGuardSnapshot): SilenceWarning | null => {
  const active = snapshot.channels.filter(({ muted, gainZero }) => !muted && !gainZero);
  if (!snapshot.isVero || snapshot.masterMuted || active.length === 0) return null;
  if (!snapshot.masterPipelineUp) {
    const detail = 'The sound of the whole broadcast has stopped on this computer.';
    return { stage: 'master-output', detail };
  }
  const source = active.find(({ producing }) => !producing)?.name;
  if (source !== undefined) {
    const detail = `The "${source}" source stopped producing audio (the track ended, disconnected, or was detached from the mixer).`;
    return { stage: 'capture', source, detail, isPartial: active.some(({ producing }) => producing) };
  }
  if (snapshot.pcmFlowing) return null;
  return { stage: 'mixer', detail: 'Your sources are playing, but the broadcast is silent.' };
};

export const createAudioPresenceMonitor = () => {
  let problemSince: number | undefined;
  let speechSince: number | undefined;
  let isHinting = false;
  let quietUntil = Number.NEGATIVE_INFINITY;

  return (snapshot: AudioGuardSnapshot, now: number) => {
    const problem = findProblem(snapshot);
    problemSince = problem ? (problemSince ?? now) : undefined;

    const speaks = snapshot.hasListeners && snapshot.micActivityPreMute > SPEECH_THRESHOLD;
    speechSince = speaks ? (speechSince ?? now) : undefined;
    if (isHinting && !speaks) quietUntil = now + HINT_COOLDOWN_MS;
    isHinting =
      speechSince !== undefined && (isHinting || (now >= quietUntil && now - speechSince >= SPEECH_SUSTAIN_MS));

    return { warning: now - (problemSince ?? now) >= GRACE_MS ? problem : null, speakingWhileMuted: isHinting };
  };
};
