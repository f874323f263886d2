/*
 * Shows the host's side of the guest room with one guest on air, one at the door and one open
 * invitation. `useSample` creates a runtime with these relays and registers replacements for the
 * guests, the program and the chat. The same ids appear in the relays, the waiting room and the
 * composition, and this is how the views can connect them. The error text is the one thing that
 * differs between the samples.
 */
import { useState } from 'react';
import { createStore } from '../store';
import { useChat } from '../studio/chat';
import { createDrafts } from '../studio/chat/drafts';
import { emptyComposition } from '../studio/composition';
import {
  BackstageNotice,
  CameraOffNotice,
  GuestRoom,
  type Guests,
  InviteContributorDialog,
  JoinRequest,
  useGuests,
} from '../studio/guests';
import { useProgram } from '../studio/program';
import { StudioRuntimeProvider, type StudioState } from '../studio/runtime';
import { createDefaultStudioState } from '../studio/studioState';
import { SurfaceFloat } from '../studio/workspace/surfaces/SurfaceFloat';
import { NoticeStack } from '../ui';
import { createSampleRuntime } from './sampleStudio';

/**
 * Asynchronous because it also replaces actions, so a caller that waits for one gets a promise
 * that resolves at once.
 */
const nothing = async () => {};
const link = 'https://varnelo.example/production/join?code=HARB0R42';

/**
 * Combines a guest who is connected and in the program with a muted picture and a failed tally, so
 * these conditions are seen together.
 */
const guestOnAir = {
  id: 'g',
  name: 'Ines Moreau',
  status: 'receiving',
  stage: 'program',
  sourceType: 'mobile-device' as const,
  contributionId: 'g',
  subscribeStatus: 'connected',
  tallyError: 'The VarNelo server did not answer in time.',
  contributorVideoMuted: true,
};
/**
 * `admissionStatus: 'pending'` and the hidden stage mark a guest who already sends but has not
 * been let in.
 */
const guestAtTheDoor = {
  id: 'w',
  name: 'Tomas Berg',
  status: 'receiving',
  stage: 'hidden',
  sourceType: 'mobile-device' as const,
  contributionId: 'w',
  admissionStatus: 'pending' as const,
};
const slot = {
  id: 's',
  slotId: 'invite:i',
  inviteId: 'i',
  name: 'Guest Invite 1',
  status: 'waiting',
  stage: 'hidden',
  inviteUrl: link,
  sourceType: 'mobile-device' as const,
  inviteMaxUses: 3,
  inviteUseCount: 5,
};
/**
 * The invitation has the id and the link of `slot`, so both describe the same one.
 */
const state: Partial<StudioState> = {
  relays: [guestOnAir, guestAtTheDoor, slot],
  remoteInvite: { id: 'i', universalLink: link },
};

/**
 * The same guest as `guestAtTheDoor`, with id `w`. The error is left out here because `useSample`
 * adds it.
 */
const waiting = { id: 'w', name: 'Tomas Berg', pictureUrl: null, asksAgain: false, isSaving: false };
const sender = { userId: 'u', role: 'contributor' as const, name: 'Ines Moreau' };
const body = 'My light has gone. Can I have two more minutes before you come to me?';

/**
 * A hook that builds its runtime on the first render only, so a later change of `error` would not
 * reach the waiting room.
 */
const useSample = (error: string) =>
  useState(() =>
    createSampleRuntime(state, (standIn) => {
      // Lists just the members these samples need. The cast to `never` silences the type checker,
      // so a view that needs one more member shows it only at run time.
      standIn<Guests>(useGuests, {
        actions: {
          refreshMediaRelays: nothing,
          setGuestAdmission: nothing,
          createRemoteCameraSlot: nothing,
          copyRelayInvite: nothing,
        },
        waitingRoom: createStore<{ guest: typeof waiting & { error: string } }>({ guest: { ...waiting, error } }),
        backstage: createStore({ news: { id: 'm', productionId: 'p', body, sender } }),
      } as never);
      // The composition on air contains the relay `g`, the guest whose video is muted. Without
      // this source the guest would be in the relays but not in the composition on air.
      const composition = {
        ...emptyComposition(createDefaultStudioState(null)),
        remoteSources: [{ id: 'remote:g', relayId: 'g', visible: true }],
      };
      standIn(useProgram, { onAir: createStore({ composition }) } as never);
      // The chat is a bare object here, with no backstage messages and real drafts, so text typed
      // for a reply has somewhere to go.
      standIn(useChat, {
        backstage: createStore({ roomId: '', messages: [] }),
        draftFor: createDrafts(),
        room: createStore('vero'),
      } as never);
    }),
  )[0];

/** A guest who wants to join, a backstage message, and a guest on Vero whose camera is off. */
export const GuestNotices = () => (
  <StudioRuntimeProvider runtime={useSample('The VarNelo server did not answer in time. Please try again.')}>
    <NoticeStack>
      <CameraOffNotice />
      <BackstageNotice isAlone={false} />
      <JoinRequest />
    </NoticeStack>
  </StudioRuntimeProvider>
);

export const InviteGuests = () => (
  <StudioRuntimeProvider runtime={useSample('')}>
    <InviteContributorDialog onClose={nothing} onOpenGuestRoom={nothing} />
  </StudioRuntimeProvider>
);

export const Room = () => (
  <StudioRuntimeProvider runtime={useSample('')}>
    <SurfaceFloat title="Guest room" size={{ width: 1080, height: 640 }} onClose={nothing}>
      <GuestRoom />
    </SurfaceFloat>
  </StudioRuntimeProvider>
);
