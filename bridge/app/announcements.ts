import { call, type Namespace } from '../declaration';
import type { Signed } from '../guests/production';

/** A message from the service to the operator. It has a button only with both an address and a label. */
export type Announcement = {
  id: string;
  title: string;
  body: string;
  imageUrl: string | null;
  buttonLabel: string | null;
  buttonUrl: string | null;
};

export const announcements = {
  domain: 'announcements',
  members: {
    next: call<Signed, { announcement: Announcement | null }>(),
    shown: call<Signed & { id: string }, { ok: boolean }>(),
    clicked: call<Signed & { id: string }, { ok: boolean }>(),
  },
} as const satisfies Namespace;
