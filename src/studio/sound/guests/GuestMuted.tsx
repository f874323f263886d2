/*
 * Draws a crossed-out microphone while a guest or the operator is muted, and nothing otherwise.
 * Both badges read the studio state through `useStudio`.
 */
import { MicOff } from 'lucide-react';
import { Icon } from '../../../ui';
import { type GuestRelay, guestNameOf } from '../../remote';
import { useStudio } from '../../runtime';
import { hasGuest, isHostMuted, isRelayMuted } from './guestRelays';
import { guestAudioChannelName } from './relayChannels';

/**
 * The mute is looked up by the name of the guest's audio channel, which is derived from the relay.
 */
const useGuestMuted = (relay: GuestRelay): boolean =>
  useStudio(({ relays, channels }) => isRelayMuted(relays, channels, guestAudioChannelName(relay)));

/**
 * The label names the guest, since the icon alone does not tell who is muted.
 */
export const GuestMutedBadge = ({ relay, className }: { relay: GuestRelay; className?: string }) =>
  useGuestMuted(relay) && (
    <span className={className} role="img" aria-label={`${guestNameOf(relay)} is muted`}>
      <Icon of={MicOff} />
    </span>
  );

/** Shown only while there is a guest, who would wait for an answer. */
export const HostMutedBadge = ({ className }: { className: string }) =>
  useStudio((state) => isHostMuted(state) && hasGuest(state.relays)) && (
    <span className={className} role="img" aria-label="You are muted" title="You are muted">
      <Icon of={MicOff} />
    </span>
  );
