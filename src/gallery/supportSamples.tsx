/*
 * Shows the support window in three situations: the list of tickets, an open conversation and a
 * half-written new ticket. One component makes a sample runtime and replaces the support feature
 * with two plain stores, one for what is shown and one for the drafts. Each sample passes just the
 * fields in which it differs from the common state, and the view field decides which page appears.
 */
import { useState } from 'react';
import { createStore } from '../store';
import { StudioRuntimeProvider } from '../studio/runtime';
import { ContactSupport, useSupport } from '../studio/support';
import type { SupportState } from '../studio/support/createSupport';
import { type Drafts, NEW_TICKET } from '../studio/support/drafts';
import type { SupportTicketDetail } from '../studio/support/ticketRecords';
import { createSampleRuntime } from './sampleStudio';

const sent = '2026-12-26T19:40:00Z';
const PICTURE = 'varnelo-icon.png';
const TICKET: SupportTicketDetail = {
  id: 'a1',
  reference: 'VN-42ABCQ',
  category: 'Bug Report',
  product: 'Desktop / Studio',
  createdAt: sent,
  message: 'Since this evening nobody on Twitch hears the second microphone.',
  state: 'answered',
  canReply: true,
  attachments: [PICTURE, PICTURE],
  closedAt: '',
  closedBy: undefined,
  replies: [
    {
      id: 'r1',
      from: 'staff',
      authorName: 'Mara',
      attachments: [],
      createdAt: sent,
      body: 'Thank you, Ines.\nIs the channel muted in the mixer?',
    },
  ],
};
/**
 * The counts have to agree with the tickets below: two of the three are not closed, so openCount
 * is 2, and with maxOpen at 3 isAtLimit stays false.
 */
const STATE: SupportState = {
  view: { name: 'list' },
  isFirstEntry: false,
  openCount: 2,
  maxOpen: 3,
  isLoading: false,
  listError: '',
  ticket: undefined,
  ticketError: '',
  isAtLimit: false,
  sentReference: undefined,
  news: undefined,
  tickets: [
    { ...TICKET, unread: true, replyCount: 1 },
    { ...TICKET, id: 'a2', reference: 'VN-77K2PX', state: 'waiting-team', unread: false, replyCount: 0 },
    { ...TICKET, id: 'a3', reference: 'VN-19ZZQ0', state: 'closed', unread: false, replyCount: 4 },
  ],
};

type SampleProps = { state?: Partial<SupportState>; drafts?: Partial<Drafts> };

const Sample = ({ state, drafts }: SampleProps) => {
  // The initializer runs once, so the runtime and its drafts survive later renders. Changed props
  // do not reach a sample that is already mounted.
  const [runtime] = useState(() =>
    createSampleRuntime({}, (standIn) => {
      const form = {
        fullName: 'Ines',
        email: '',
        category: '',
        product: 'All',
        includesDetails: true,
        errors: {},
      } as const;
      // The spreads are shallow and the given fields win. A sample that passes its own form
      // replaces the whole default form, so it must supply all of its fields, not just the changed
      // ones.
      standIn(useSupport, {
        store: createStore({ ...STATE, ...state }),
        drafts: createStore<Drafts>({ written: {}, form, ...drafts }),
      });
    }),
  );
  return (
    <StudioRuntimeProvider runtime={runtime}>
      <ContactSupport />
    </StudioRuntimeProvider>
  );
};

export const Tickets = () => <Sample />;
/**
 * The ticketId in the view must be the id of the ticket given beside it, here a1.
 */
export const Conversation = () => <Sample state={{ view: { name: 'ticket', ticketId: 'a1' }, ticket: TICKET }} />;

const shot = { file: new File([], 'mixer.png'), type: 'image/png', id: 'shot-1', url: PICTURE } as const;
export const NewTicket = () => (
  <Sample
    state={{ view: { name: 'new' } }}
    drafts={{
      written: {
        [NEW_TICKET]: {
          message: 'The second',
          shots: [shot],
          isBusy: false,
          error: 'Too many requests, please try again later.',
        },
      },
      form: {
        fullName: 'Ines',
        email: 'ines@',
        category: '',
        product: 'Desktop / Studio',
        includesDetails: true,
        errors: { fullName: 'Enter a valid first and last name', category: 'Select a ticket category' },
      },
    }}
  />
);
