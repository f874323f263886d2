const GRACE_MS = 5000;

export type Show = 'broadcast' | 'recording' | 'webinar' | 'show';

export type AudioGuardSnapshot = {
  /** What the audience gets; undefined while there is none. */
  show: Show | undefined;
  masterMuted: boolean;
  masterPipelineUp: boolean;
  /** The graph is running. */
  pcmFlowing: boolean;
  /** The channels that should have sound. */
  channels: { name: string; muted: boolean; gainZero: boolean; producing: boolean }[];
};

export type SilenceWarning = {
  show: Show;
  detail: string;
  stage: 'master-output' | 'capture' | 'mixer';
  source?: string;
  /** Other sources are still heard. */
  isPartial?: boolean;
};

/** The heading of the warning. */
export const silenceTitle = ({ source, isPartial, show }: Omit<SilenceWarning, 'detail' | 'stage'>): string => {
  const where = show === 'broadcast' ? 'live broadcast' : show;
  return isPartial ? `"${source}" is no longer reaching the ${where}` : `No audio is reaching the ${where}`;
};

/** Finds silence that nobody intended. A mute by the operator is intended, and a quiet room is no problem. */
const findProblem = ({ show, ...snapshot }: AudioGuardSnapshot): SilenceWarning | null => {
  const active = snapshot.channels.filter(({ muted, gainZero }) => !muted && !gainZero);
  if (!show || snapshot.masterMuted || active.length === 0) return null;
  if (!snapshot.masterPipelineUp) {
    const detail = `The sound of the whole ${show} has stopped on this computer.`;
    return { show, stage: 'master-output', detail };
  }
  const source = active.find(({ producing }) => !producing)?.name;
  if (source !== undefined) {
    const detail = `The "${source}" source stopped producing audio (the track ended, disconnected, or was detached from the mixer).`;
    return { show, stage: 'capture', source, detail, isPartial: active.some(({ producing }) => producing) };
  }
  if (snapshot.pcmFlowing) return null;
  return { show, stage: 'mixer', detail: `Your sources are playing, but the ${show} is silent.` };
};

export const createAudioPresenceMonitor = () => {
  let problemSince: number | undefined;
  return (snapshot: AudioGuardSnapshot, now: number): SilenceWarning | null => {
    const problem = findProblem(snapshot);
    problemSince = problem ? (problemSince ?? now) : undefined;
    return now - (problemSince ?? now) >= GRACE_MS ? problem : null;
  };
};
