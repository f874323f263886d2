/** Formats the figures of the workspace cards. */

type UploadSample = { isVero: boolean; bitrateKbps?: number; updatedAt?: number | null };

export const formatUploadRate = ({ isVero, bitrateKbps, updatedAt }: UploadSample): string => {
  if (!isVero) return '-';
  if (bitrateKbps === undefined || !Number.isFinite(bitrateKbps) || bitrateKbps < 0) return 'Unavailable';
  if (bitrateKbps === 0 && !updatedAt) return 'Calculating…';
  return bitrateKbps < 100 ? '<0.1 Mbps' : `${(bitrateKbps / 1000).toFixed(1)} Mbps`;
};

type Frames = { isVero: boolean; frame?: number; drop?: number };

const dropPercentOf = ({ frame = 0, drop = 0 }: Omit<Frames, 'isVero'>): number =>
  frame > 0 ? Math.max(0, (drop / frame) * 100) : 0;

export const formatDroppedFrames = ({ isVero, ...frames }: Frames): string =>
  isVero ? `${dropPercentOf(frames).toFixed(1)}%` : '-';

/** Above this, viewers notice that the picture stutters. */
const VISIBLE_PERCENT = 3;
const LATEST_SAMPLES = 5;

/** Also checks the last seconds, since new trouble hardly changes the average of a long show. */
export const areDropsVisible = ({ isVero, ...frames }: Frames, history: readonly number[] = []): boolean => {
  const latest = history.slice(-LATEST_SAMPLES).reduce((sum, percent) => sum + percent, 0) / LATEST_SAMPLES;
  return isVero && Math.max(latest, dropPercentOf(frames)) >= VISIBLE_PERCENT;
};

export type NetworkHealth = { online: boolean; latencyMs?: number | null };

export const formatNetwork = ({ online, latencyMs }: NetworkHealth): string => {
  if (!online) return 'Offline';
  return typeof latencyMs === 'number' ? `${latencyMs} ms` : 'Online';
};

/** The fields that tell a guest from another input, and where the guest is. */
export type GuestRelay = {
  contributionId?: string | null;
  productionId?: string | null;
  inviteId?: string | null;
  guestToken?: string | null;
  guestName?: string | null;
  stage?: string | null;
  status?: string | null;
  slotId?: string;
};

export const countGuests = (relays: readonly GuestRelay[]): { waiting: number; onAir: number } => {
  const guests = relays.filter(
    ({ contributionId, productionId, inviteId, guestToken, guestName, slotId }) =>
      // An invite that nobody has used yet is no guest.
      !slotId?.startsWith('invite:') && (contributionId || productionId || inviteId || guestToken || guestName),
  );
  return {
    waiting: guests.filter(({ stage, status }) => stage === 'hidden' || status === 'waiting').length,
    onAir: guests.filter(({ stage }) => stage === 'program' || stage === 'preview').length,
  };
};
