import { call, type Namespace, type Result } from '../declaration';
import type { Signed } from './production';

/** Who may invite the account, as stored by the service; `null` when the service has not answered that. */
export type InviteSettingsAnswer = Result & { settings: unknown };
type Person = Signed & { userId: string };

export const inviteSettings = {
  domain: 'invite-settings',
  members: {
    load: call<Signed, InviteSettingsAnswer>(),
    setMode: call<Signed & { mode: string }, InviteSettingsAnswer>(),
    allow: call<Signed & { identifier: string }, InviteSettingsAnswer>(),
    disallow: call<Person, InviteSettingsAnswer>(),
    unblock: call<Person, InviteSettingsAnswer>(),
    setAutoJoinOwnVero: call<Signed & { autoJoinOwnVero: boolean }, InviteSettingsAnswer>(
      'invite-settings:set-own-vero',
    ),
  },
} as const satisfies Namespace;
