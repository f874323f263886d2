import { call, type Result } from '../declaration';

/** What attendees of a webinar read about the person who hosts it. */
export type PublicProfile = { bio: string; linkedinUrl: string; websiteUrl: string };

export const publicProfile = {
  domain: 'public-profile',
  members: {
    load: call<{ token?: string }, Result<{ profile: PublicProfile | null }>>(),
    save: call<{ token?: string; profile: Partial<PublicProfile> }, Result<{ profile: PublicProfile | null }>>(),
  },
};
