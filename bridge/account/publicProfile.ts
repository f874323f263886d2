import { call, type Result } from '../declaration';

/** The profile that attendees of a webinar read about its host. */
export type PublicProfile = { bio: string; linkedinUrl: string; websiteUrl: string };

export const publicProfile = {
  domain: 'public-profile',
  members: {
    load: call<{ token?: string }, Result<{ profile: PublicProfile | null }>>(),
    save: call<{ token?: string; profile: Partial<PublicProfile> }, Result<{ profile: PublicProfile | null }>>(),
  },
};
