import type { StudioState } from '../../runtime';
import { withHostCamera } from '../../scenes';
import { type ChannelMap, mayCarryVoices, withChannelFields } from '../../sound';

/** After a longer gap, people may believe that the show is over, so it does not resume by itself. */
export const RESUMES_WITHIN_MS = 60_000;

export const MICROPHONES_MUTED = 'Your microphones are muted.';

const muted = (channels: ChannelMap): ChannelMap =>
  Object.entries(channels)
    .filter(([name, channel]) => mayCarryVoices(name, channel))
    .reduce((settled, [name]) => withChannelFields(settled, name, { muted: true }), channels);

/** Mutes everything that picks up the room, even if it is unplugged now. The operator turns it on again. */
export const withMicrophonesMuted = (state: StudioState): StudioState => ({
  ...state,
  channels: muted(state.channels),
  restingChannels: muted(state.restingChannels),
});

/** Also stops the host's camera in a webinar. */
export const withDevicesClosed = (state: StudioState): StudioState =>
  withMicrophonesMuted(state.system === 'varbinar' ? withHostCamera(state, false) : state);

/** The title above `endedText`. */
export const ENDED = 'Your broadcast has ended';

/** After so long, the day of the week may be taken for a later one. */
const NEEDS_DATE_AFTER_MS = 6 * 24 * 3_600_000;

/**
 * For the operator who comes back later: "“Chess club” ended on Monday at 15:42.", or "on Monday 7 December" if that was
 * a week ago.
 */
export const endedText = (streamTitle: string | undefined, agoMs: number): string => {
  const at = new Date(Date.now() - agoMs);
  const title = streamTitle?.trim();
  const date = agoMs > NEEDS_DATE_AFTER_MS ? ({ day: 'numeric', month: 'long' } as const) : {};
  const day = at.toLocaleDateString('en-GB', { weekday: 'long', ...date });
  const time = at.toLocaleTimeString('en-GB', { hour: '2-digit', minute: '2-digit' });
  return `${title ? `“${title}”` : 'Your broadcast'} ended on ${day} at ${time}.`;
};
