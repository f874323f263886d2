import { useState } from 'react';
import { createStore } from '../store';
import {
  BackstageNotice,
  CameraOffNotice,
  type Guests,
  InviteContributorDialog,
  JoinRequest,
  useGuests,
} from '../studio/guests';
import { StudioRuntimeProvider, type StudioState } from '../studio/runtime';
import { useSound } from '../studio/sound';
import { NoticeStack } from '../ui';
import { createSampleRuntime } from './sampleStudio';

const nothing = async () => {};
const link = 'https://varnelo.example/production/join?code=HARB0R42';

const guestOnAir = {
  ...{ id: 'g', name: 'Ines Moreau', status: 'receiving', stage: 'program', sourceType: 'mobile-device' as const },
  contributorVideoMuted: true,
};
const slot = {
  ...{ id: 's', slotId: 'invite:i', inviteId: 'i', name: 'Guest Invite 1', status: 'waiting', stage: 'hidden' },
  inviteUrl: link,
};
const state: Partial<StudioState> = { relays: [guestOnAir, slot], remoteInvite: { id: 'i', universalLink: link } };

const waiting = { id: 'w', name: 'Tomas Berg', pictureUrl: null, asksAgain: false, isSaving: false };
const sender = { userId: 'u', role: 'contributor' as const, name: 'Ines Moreau' };
const body = 'My light has gone. Can I have two more minutes before you come to me?';

const useSample = (error: string) =>
  useState(() =>
    createSampleRuntime(state, (standIn) => {
      standIn<Guests>(useGuests, {
        actions: { setGuestAdmission: nothing, createRemoteCameraSlot: nothing, copyRelayInvite: nothing },
        waitingRoom: createStore<{ guest: typeof waiting & { error: string } }>({ guest: { ...waiting, error } }),
        backstage: createStore({ news: { id: 'm', productionId: 'p', body, sender } }),
      } as never);
      const groups = { custom: {}, labels: {}, colors: {}, linkDefaults: {} };
      standIn(useSound, { guestGroups: { getState: () => groups, subscribe: () => () => {} } } as never);
    }),
  )[0];

/** Somebody at the door, a message, and a guest whom Vero shows without a picture. */
export const GuestNotices = () => (
  <StudioRuntimeProvider runtime={useSample('The VarNelo server did not answer in time. Please try again.')}>
    <NoticeStack>
      <CameraOffNotice />
      <BackstageNotice />
      <JoinRequest />
    </NoticeStack>
  </StudioRuntimeProvider>
);

export const InviteGuests = () => (
  <StudioRuntimeProvider runtime={useSample('')}>
    <InviteContributorDialog onClose={nothing} onOpenGuestRoom={nothing} />
  </StudioRuntimeProvider>
);
