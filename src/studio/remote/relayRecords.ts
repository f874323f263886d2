/**
 * Compares and combines two successive records of the same relay. When they are merged, a name or
 * link that is already known and not empty wins over the newer one, and a link that neither has
 * becomes an empty text. The media check treats missing, null and empty as equal.
 */
type InviteLinks = { name?: string; guestName?: string; inviteUrl?: string; webUrl?: string; appLink?: string };

/** Keeps the links of an invitation, because later lists leave them out. */
export const mergeInviteLinks = <Relay extends InviteLinks>(previous: InviteLinks | undefined, next: Relay): Relay => ({
  ...next,
  name: previous?.name || next.name,
  guestName: previous?.guestName || next.guestName,
  inviteUrl: previous?.inviteUrl || next.inviteUrl || '',
  webUrl: previous?.webUrl || next.webUrl || '',
  appLink: previous?.appLink || next.appLink || '',
});

/**
 * These names also make the keys of `RelayMedia`. The token is compared apart from them, because
 * it lies inside an object that may be a new one with the same content.
 */
const MEDIA_FIELDS = ['whepPreviewUrl', 'previewUrl', 'playbackUrl', 'status', 'admissionStatus'] as const;
type RelayMedia = Partial<Record<(typeof MEDIA_FIELDS)[number], string | null>> & {
  authorization?: { token?: string } | null;
};

/** Whether a failed preview is worth another attempt. */
export const relayMediaChanged = (previous: RelayMedia | undefined, next: RelayMedia): boolean =>
  !previous ||
  MEDIA_FIELDS.some((field) => (previous[field] || '') !== (next[field] || '')) ||
  (previous.authorization?.token || '') !== (next.authorization?.token || '');
