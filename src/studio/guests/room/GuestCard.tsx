/*
 * Draws one guest's card: picture, name, status, tally and the keys that act on the guest. Small
 * hooks work out where the guest is seen and whether the picture moves, from the relay record, the
 * Studio state and the program's own store. GuestCard passes the same place to the tally and to
 * the status label, so the two agree. Stage and removal go through the shared `run`, which marks
 * the pending key and reports failures for the room; admission and mutes go through onCard, whose
 * failures appear only through the error fields of the relay.
 */
import { Mic, MicOff, MonitorOff, MonitorUp, UserRound, UserX, Video, VideoOff } from 'lucide-react';
import { useEffect, useState } from 'react';
import { Button, Icon, IconButton, type Tally } from '../../../ui';
import { SourcePicture } from '../../feeds';
import { useProgram } from '../../program';
import { guestLookOf, guestNameOf, type RelayRecord, remoteLayerId } from '../../remote';
import { useStore, useStudio } from '../../runtime';
import {
  GuestMutedBadge,
  type Hearing,
  isGuestChannelMuted,
  isSilent,
  MASTER_BUS,
  showOf,
  useSound,
} from '../../sound';
import { useGuests } from '../createGuests';
import { isGuestShown, isInScenes } from '../onAir/guestLayers';
import { hearingProblem, leadsProduction } from '../state';
import { relayStatusLabel } from './relayStatusLabel';
import type { Run } from './useAction';

/**
 * Reads the composition of the program's on-air store, whereas the check for Preview in usePlace
 * reads the Studio state.
 */
const useIsOnVero = ({ id }: RelayRecord): boolean =>
  useStore(useProgram().onAir, ({ composition }) => isGuestShown(composition, id));

/** Where a guest is seen. What their own program is told changes later, and not with every scene. */
const usePlace = (relay: RelayRecord): string => {
  const isLeading = useStudio(leadsProduction);
  const isOnVero = useIsOnVero(relay);
  const isOnPreview = useStudio((state) => isGuestShown(state, relay.id));
  // Program wins over Preview, so a guest in both counts as on air.
  if (isOnVero) return 'program';
  if (isOnPreview) return 'preview';
  // A leading Studio trusts its own layers: a guest in neither is hidden, whatever relay.stage
  // still says. Otherwise another Studio may be showing them, and the recorded stage is the best
  // answer here.
  return isLeading ? 'hidden' : relay.stage;
};

const tallyOf = ({ admissionStatus }: RelayRecord, stage: string, isLive: boolean): Tally | undefined => {
  // Somebody waiting for admission is marked first, whatever their stage.
  if (admissionStatus === 'pending') return 'alert';
  // While Studio is not live, a guest in the program gets no tally at all, not even 'next'.
  if (stage === 'program') return isLive ? 'air' : undefined;
  return stage === 'preview' ? 'next' : undefined;
};
/** Shorter interruptions do not change the card, so it does not flicker on a weak network. */
const PAUSE_MS = 3000;

const useMovingPicture = ({ videoFlowing = false }: RelayRecord): boolean => {
  const [isMoving, setMoving] = useState(videoFlowing);
  // Only the change to a still picture waits. If video stops for 2000 ms, the cleanup cancels the
  // 3000 ms timer and the card never changes; video that returns after a longer gap shows at once.
  useEffect(() => {
    if (videoFlowing) return setMoving(true);
    // setTimeout hands its third argument to the callback, so this calls setMoving(false).
    const timer = setTimeout(setMoving, PAUSE_MS, false);
    return () => clearTimeout(timer);
  }, [videoFlowing]);
  return isMoving;
};

const Absent = ({ relay, isHeard }: { relay: RelayRecord; isHeard: boolean }) => {
  const isReceived = relay.subscribeStatus === 'connected';
  // The words 'Taken off by you' appear only for a hidden guest who is neither heard nor received.
  // A hidden guest who is received but not heard gets the title alone.
  const [title, usual] = relay.stage === 'hidden' ? ['Off screen', 'Taken off by you'] : ['Camera off', ''];
  // Somebody who waits to be admitted has not been seen yet.
  const isNew = relay.admissionStatus === 'pending';
  // The icon stands for people with no connected video who were not hidden, and for all who are
  // pending. The texts below are thus left for connected or hidden guests.
  if (isNew || (!isReceived && relay.stage !== 'hidden')) return <Icon of={UserRound} size="l" />;
  return (
    <>
      <span>{title}</span>
      <span className="legend">{isHeard ? 'Audio is live' : !isReceived && usual}</span>
    </>
  );
};

const audioTip = (name: string, byHost: boolean, byGuest: boolean): string => {
  // The host's mute comes first because it is the one this key can lift. With both mutes set, the
  // tip adds that the guest's own microphone stays off afterwards.
  if (byHost) return `Lift your mute for ${name}${byGuest ? ' - their own microphone is still off' : ''}`;
  if (byGuest) return `${name} muted their own microphone. Ask them to turn it on.`;
  return `Mute ${name} - enforced by the server`;
};
const videoTip = (name: string, byHost: boolean, byGuest: boolean): string => {
  // With both off, the tip has to name both, since lifting the host's hold alone does not bring
  // the camera back.
  if (byHost && byGuest) return `Ask ${name} for their camera - their own camera is off too`;
  if (byHost) return `Ask ${name} to turn their camera back on`;
  return byGuest ? `${name} turned their own camera off` : `Turn off the camera for ${name} - enforced by the server`;
};

/** The card shows the failure itself, so the promise needs no handling. */
const onCard = (work: () => Promise<void>) => () => void work().catch(() => {});

/**
 * Three things must hold: the guest is not self-muted, their channel sends to the master bus, and
 * the channel is not silent. A missing channel gives undefined, which `=== true` turns into false.
 */
const isHeardByViewers = (
  { channels }: Hearing,
  { audioChannelName: name = '', contributorSelfMuted }: RelayRecord,
): boolean => !contributorSelfMuted && channels[name]?.sends.includes(MASTER_BUS) === true && !isSilent(channels, name);

/**
 * One pendingKey serves the whole room, so keys carry the guest's id, as in `stage:${id}`; without
 * it, one guest's action would disable the same key on every card.
 */
type CardProps = { relay: RelayRecord; pendingKey: string; run: Run };

/** Takes them out of the picture, or brings them into it. */
const PictureKey = ({ relay, pendingKey, run }: CardProps) => {
  const { actions } = useGuests();
  const isTwoScreen = useStudio((state) => state.studioScreenMode !== 'single');
  const { id, stage } = relay;
  const name = guestNameOf(relay);
  const isInScene = useStudio((state) => isInScenes(state, id));
  // A guest counts as in the picture when on air or in the scenes. One who has left the scenes but
  // is still on air can therefore still be taken out.
  const isInPicture = useIsOnVero(relay) || isInScene;
  // Only the Studio that shows a guest can take them out of its picture.
  const isShownElsewhere = !useStudio(leadsProduction) && !isInPicture;
  // Either sign is enough: the tally being saved for this guest, or this key's own action still
  // running.
  const isBusy = relay.tallyStatus === 'saving' || pendingKey === `stage:${id}`;
  const picture = isInPicture ? `Take ${name} out of the picture` : `Bring ${name} into the picture`;
  // With two screens, a guest goes to Preview first and on air with the next TAKE.
  const shown = isTwoScreen && stage !== 'program' ? 'preview' : 'program';
  return (
    <IconButton
      icon={isInPicture ? MonitorUp : MonitorOff}
      label={picture}
      data-tip={isShownElsewhere ? `Your other Studio shows ${name}. Turn off their camera here.` : picture}
      isLit={isInPicture}
      disabled={isBusy || isShownElsewhere}
      onClick={() =>
        run(`stage:${id}`, () => actions.setRelayStage(id, isInPicture ? 'hidden' : shown, { force: !isInPicture }))
      }
    />
  );
};

/** Their sound and their camera. Somebody who waits to join can be let in without either. */
const MuteKeys = ({ relay }: Pick<CardProps, 'relay'>) => {
  const { actions } = useGuests();
  // Whoever waits at the door has no channel yet, and comes in as they left.
  const isMutedHere = useStudio((state) => isGuestChannelMuted(relay, state.relays, state));
  const { id, contributorSelfMuted = false, contributorVideoMuted = false } = relay;
  // The host can mute in two places, the guest's channel here and the remote audio, and either one
  // counts.
  const isMutedByHost = isMutedHere || relay.remoteAudioMuted === true;
  const isDarkByHost = relay.isCameraHeld || relay.remoteVideoMuted === true;
  const name = guestNameOf(relay);
  // A click sends the opposite of the combined state. If only the guest has muted, isMuted is true
  // and the click sends false, so it does not add a mute by the host.
  const isMuted = isMutedByHost || contributorSelfMuted;
  const isDark = isDarkByHost || contributorVideoMuted;
  return (
    <>
      <IconButton
        icon={isMuted ? MicOff : Mic}
        label={`${isMuted ? 'Restore' : 'Mute'} audio for ${name}`}
        data-tip={audioTip(name, isMutedByHost, contributorSelfMuted)}
        isLit={isMuted}
        onClick={onCard(() => actions.setRemoteContributionAudioMuted(id, !isMuted))}
      />
      <IconButton
        icon={isDark ? VideoOff : Video}
        label={`${isDark ? 'Ask for' : 'Turn off'} camera for ${name}`}
        data-tip={videoTip(name, isDarkByHost, contributorVideoMuted)}
        isLit={isDark}
        onClick={onCard(() => actions.setRemoteContributionVideoMuted(id, !isDark))}
      />
    </>
  );
};

/** A guest's picture, status and controls. */
export const GuestCard = ({ relay, pendingKey, run }: CardProps) => {
  const { actions } = useGuests();
  const isLive = useStudio((state) => state.isVero);
  const { id, admissionStatus } = relay;
  const name = relay.guestName || relay.viewerLabel || relay.name || 'Unnamed guest';
  const isPending = admissionStatus === 'pending';
  const look = guestLookOf(relay);
  // A camera known to be off replaces the picture at once; the three-second wait covers only video
  // that stops flowing.
  const isMoving = useMovingPicture(relay) && !look.isCameraOff;
  const place = usePlace(relay);
  const hasViewers = useStudio((state) => showOf(state) !== undefined);
  const isHeard = useStore(useSound().hearing, (hearing) => isHeardByViewers(hearing, relay));
  const { admissionError, removalError, tallyError, audioControlError, subscribeError } = relay;
  const unheard = useStudio((state) => hearingProblem(state, id));
  // Only the first text is shown, in this order. With both a tallyError and a subscribeError, the
  // operator reads the tallyError, and the other one appears once it is cleared.
  const error = admissionError || removalError || tallyError || audioControlError || subscribeError || unheard;
  // Called while rendering, this returns the click handler and does not decide anything yet.
  const decide = (status: 'approved' | 'declined') => onCard(() => actions.setGuestAdmission(id, status));
  // A size of 720 by 1280 is portrait. Square pictures and unknown sizes, which compare 0 with 0,
  // are landscape.
  const shape = (relay.videoHeight ?? 0) > (relay.videoWidth ?? 0) ? 'portrait' : 'landscape';

  return (
    <article className="guest-card" aria-label={name} data-tally={tallyOf(relay, place, isLive)}>
      <div className="guest-card__picture" data-shape={shape} role="img" aria-label={`Vero preview for ${name}`}>
        {isMoving ? (
          <SourcePicture sourceId={remoteLayerId(id)} isMirrored={look.isMirrored} />
        ) : (
          <Absent relay={relay} isHeard={isHeard} />
        )}
        <GuestMutedBadge relay={relay} className="guest-card__muted" />
      </div>
      <div className="guest-card__text">
        <h4 className="cut" dir="auto" title={name}>
          {name}
        </h4>
        <p className="legend">{relayStatusLabel(relay, { stage: place, isHeard, hasViewers })}</p>
      </div>
      {/* biome-ignore lint/a11y/useSemanticElements: a fieldset would need a legend. */}
      <div className="guest-card__tools" role="group" aria-label={`Controls for ${name}`}>
        {isPending ? (
          <>
            <Button size="s" disabled={relay.admissionStatusSaving} onClick={decide('declined')}>
              Decline
            </Button>
            <Button size="s" kind="main" disabled={relay.admissionStatusSaving} onClick={decide('approved')}>
              Approve
            </Button>
          </>
        ) : (
          <PictureKey relay={relay} pendingKey={pendingKey} run={run} />
        )}
        <MuteKeys relay={relay} />
        <IconButton
          icon={UserX}
          label={`Remove ${name} from this production`}
          data-tip={`Remove ${name} - they cannot rejoin on this link, and it keeps working for everyone else`}
          disabled={pendingKey === `revoke:${id}`}
          onClick={() => run(`revoke:${id}`, () => actions.revokeRemoteCameraSlot(id).catch(() => {}))}
        />
      </div>
      {error && (
        <p className="guest-error" role="alert">
          {error}
        </p>
      )}
    </article>
  );
};
