import { call, event, type Namespace, type Result } from '../declaration';
import type { Signed } from './production';

/** A production that this Studio hosts, or a contribution that it sends into somebody else's. */
export type RoomTarget =
  { productionId: string; contributionId?: undefined } | { contributionId: string; productionId?: undefined };

/** `vero`: the service reports changes immediately. `presence`: it knows that the host is there. */
export type RoomLiveness = RoomTarget & { vero: boolean; presence: boolean };
export type RoomChange = RoomTarget & { kind: string };
export type AccountNotice = { vero: boolean } | { kind: string };
export type TicketReply = { ticketId: string; reference: string; authorName: string };

type Followed = Result<{ vero: boolean }>;

export const roomEvents = {
  domain: 'room-events',
  members: {
    subscribe: call<Signed & RoomTarget, Followed>(),
    unsubscribe: call<RoomTarget, Result>(),
    subscribeAccount: call<Signed, Followed>(),
    unsubscribeAccount: call<undefined, Result>(),
    onChanged: event<RoomChange>(),
    onVero: event<RoomLiveness>(),
    onAccount: event<AccountNotice>(),
    onTicketReply: event<TicketReply>(),
  },
} as const satisfies Namespace;
