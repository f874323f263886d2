/*
 * Shows the contributor's side of a production in several phases. `useSample` builds a runtime
 * from a partial session and registers small replacements for the contributor, the program and the
 * feeds, and each view then sits in its own provider. That separation lets one page show phases
 * that a single session could not hold together.
 */
import { useState } from 'react';
import { createStore } from '../store';
import { emptyComposition } from '../studio/composition';
import {
  type Contributor,
  ContributorRail,
  InvitationRequest,
  JoinProduction,
  OwnPhoneStrip,
  useContributor,
} from '../studio/contributor';
import { useFeeds } from '../studio/feeds';
import { useProgram } from '../studio/program';
import { type ContributorSession, noContribution, StudioRuntimeProvider } from '../studio/runtime';
import { createDefaultStudioState } from '../studio/studioState';
import { NoticeStack } from '../ui';
import { createSampleRuntime } from './sampleStudio';

export { GuestRouteUnavailable } from '../visitors/GuestRouteUnavailable';
export { StudioOnPhone } from '../visitors/StudioOnPhone';

/**
 * Spread after `noContribution` and before the sample's own session, so every sample has a
 * production and an owner unless it names others.
 */
const joined: Partial<ContributorSession> = {
  production: { id: 'p', title: 'Harbour Nights: the long autumn special' },
  owner: { name: 'Ines Moreau' },
};
const contributorMetrics = {
  bitrateKbps: 3984,
  fps: 29.97,
  width: 1280,
  height: 720,
  rttMs: 42.4,
  packetLossPct: 0.3,
};
/**
 * The full invitation that samples alter through `given`. For example, `{ isOwnPhone: true }`
 * changes that one field and keeps the rest.
 */
const invitation = {
  id: 'i',
  title: 'Harbour Nights',
  ownerName: 'Ines Moreau',
  respondBy: 0,
  isOwnPhone: false,
  autoJoin: false,
};
const nothing = () => {};

/**
 * A hook, so it must be called in the same order on each render. `Contributing` calls it four
 * times inside its JSX, which works because none of the calls is conditional. The runtime is made
 * on the first render only, and `[0]` drops the setter.
 */
const useSample = (session: Partial<ContributorSession>, given: Partial<typeof invitation> = {}, refusal = '') =>
  useState(() =>
    createSampleRuntime(
      { contributorSession: { ...noContribution, ...joined, ...session }, contributorMetrics },
      (standIn) => {
        // Only the members listed here exist. The cast hides the gap from the type checker, so a
        // view that starts to use another member fails when it runs, not when it is compiled.
        standIn<Contributor>(useContributor, {
          invitation: createStore({ ...invitation, ...given }),
          // An empty string is the default. `Join` passes a reason instead, and one of the two
          // invitations does too, so both cases are visible.
          refusal: () => refusal,
          lastName: () => '',
        } as never);
        // The program on air gets an empty composition made from the default state, and the feeds
        // below have no sources, so there is no picture to send.
        const composition = emptyComposition(createDefaultStudioState(null));
        standIn(useProgram, { onAir: createStore({ composition }) } as never);
        standIn(useFeeds, { sources: createStore({}) } as never);
      },
    ),
  )[0];

/**
 * The text that `Join` hands over as its refusal.
 */
const REFUSED = 'Add a camera, a picture or a text first.';

export const Join = () => (
  <StudioRuntimeProvider runtime={useSample({ phase: 'ready', inviteCode: 'HARB0R42' }, {}, REFUSED)}>
    <JoinProduction onClose={nothing} />
  </StudioRuntimeProvider>
);

/** A contribution that could not reconnect, one to the operator's own phone, and two invitations. */
export const Contributing = () => (
  <>
    <StudioRuntimeProvider
      runtime={useSample({
        phase: 'error',
        message: 'The contribution could not reconnect. Your sources remain available; retry or leave the production.',
      })}
    >
      <div style={{ width: 280 }}>
        <ContributorRail />
      </div>
    </StudioRuntimeProvider>
    <StudioRuntimeProvider runtime={useSample({ phase: 'vero', isOwnPhone: true })}>
      <OwnPhoneStrip />
    </StudioRuntimeProvider>
    <NoticeStack>
      <StudioRuntimeProvider
        runtime={useSample({}, { isOwnPhone: true }, 'Vero is empty. Press TAKE before you send it.')}
      >
        <InvitationRequest />
      </StudioRuntimeProvider>
      <StudioRuntimeProvider runtime={useSample({})}>
        <InvitationRequest />
      </StudioRuntimeProvider>
    </NoticeStack>
  </>
);
