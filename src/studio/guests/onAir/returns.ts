import type { VarNeloBridge } from '../../../../bridge/mainWindow';
import { trimmedText } from '../../../../bridge/reading';
import { patch, type Store, watchFields } from '../../../store';
import type { Program } from '../../program';
import { isAdmitted, isContributor, isGuestGone, isInviteSlot, isSilentAttendee, type RelayRecord } from '../../remote';
import type { StudioState } from '../../runtime';
import type { Sound } from '../../sound';
import { publishWhip } from '../../webrtc';
import { leadsProduction, THE_ROOM } from '../state';
import { type Attempt, keepConnected, withStreamAlone } from './keepConnected';
import {
  loseWhenHungUp,
  loseWith,
  openHalfPicture,
  type PictureTarget,
  publishReturnPicture,
  returnBusOf,
} from './returnPicture';

const SOUND_KBPS = 128;
/** How long the shared picture is still sent after the last guest has left: the next one may join soon. */
const PICTURE_KEPT_MS = 10_000;
const FAILURES_BEFORE_HALF = 2;

type Given = {
  store: Store<StudioState>;
  program: Pick<Program, 'onAir' | 'createReturnRenderer'>;
  sound: Pick<Sound, 'tapGuestBus' | 'tapMaster'>;
  host: VarNeloBridge['production'];
  token: () => string;
  addLog: (line: string) => void;
};

type ReturnFeed = { whipUrl?: string; picture?: { whipUrl?: string } };
const feedOf = ({ returnFeed }: RelayRecord): ReturnFeed => (returnFeed ?? {}) as ReturnFeed;

/** People who wait to be admitted get nothing of the show. */
export const getsReturn = (relay: RelayRecord): boolean =>
  isContributor(relay) &&
  !isInviteSlot(relay) &&
  Boolean(relay.contributionId && relay.authorization?.token && trimmedText(feedOf(relay).whipUrl)) &&
  isAdmitted(relay) &&
  !isGuestGone(relay) &&
  !isSilentAttendee(relay);

const targetAt = (url: string, { authorization, iceServers }: RelayRecord): PictureTarget => ({
  url,
  authorization: { scheme: 'Bearer', token: '', ...authorization },
  iceServers: (iceServers ?? []) as RTCIceServer[],
});

export const pictureTargetOf = (guests: readonly RelayRecord[]): PictureTarget | undefined => {
  const guest = guests.find((relay) => trimmedText(feedOf(relay).picture?.whipUrl));
  return guest && targetAt(trimmedText(feedOf(guest).picture?.whipUrl), guest);
};

/** An open webinar has an audience even if nobody is on its stage. */
const audienceTargetOf = ({ audiencePicture }: StudioState): PictureTarget | undefined => {
  const { whipUrl = '', authorization, iceServers = [] } = audiencePicture ?? {};
  if (!whipUrl || !authorization?.token) return undefined;
  return {
    url: whipUrl,
    authorization: { scheme: 'Bearer', token: '', ...authorization },
    iceServers: iceServers as RTCIceServer[],
    isForAudience: true,
  };
};

/**
 * When this text changes, a new picture replaces the one that is being sent. It leaves out the credentials: they are
 * those of one guest, and the picture must continue for the others when that guest leaves. The bitrates change on the
 * same connection.
 */
const lookOf = ({ url, isForAudience }: PictureTarget, { quality }: StudioState): string => {
  const { orientation, resolution, fps } = quality;
  const format = isForAudience ? [resolution, fps] : [];
  return [withStreamAlone(url), orientation, ...format].join(' ');
};

type SharedPicture = { look: string; target: PictureTarget; end: () => void };

/** Sends each guest the sound of everybody else, and all of them one picture of the show. */
export const createReturns = ({ store, program, sound, host, token, addLog }: Given) => {
  const report = (stats: Record<string, unknown>) => {
    const productionId = store.getState().remoteProduction?.id ?? '';
    host?.sendWebinarPictureSent?.({ token: token(), productionId, stats }).catch(() => {});
  };
  const means = { store, program, sound, report, addLog };
  const feeds = new Map<string, { look: string; end: () => void }>();
  let picture: SharedPicture | undefined;
  let restingPicture: ReturnType<typeof setTimeout> | undefined;
  /** The shared picture has failed several times, so each guest gets a picture with their sound. */
  let isPictureLost = false;

  /** `who`: see `unreached` of the state. */
  const noteReached = (who: string, isReached: boolean) => {
    const { unreached } = store.getState();
    if (unreached.includes(who) !== isReached) return;
    patch(store, { unreached: isReached ? unreached.filter((other) => other !== who) : [...unreached, who] });
  };

  const sendTo = async (relay: RelayRecord, hasPicture: boolean, { signal, lost }: Attempt) => {
    const { contributionId = '' } = relay;
    const tap = sound.tapGuestBus(contributionId);
    if (!tap) throw new Error(`nothing to send - no bus "guest:${contributionId}" in the mixer.`);
    signal.addEventListener('abort', tap.dispose);
    const half = hasPicture && openHalfPicture(means, signal);
    const { url: whipUrl, ...access } = targetAt(trimmedText(feedOf(relay).whipUrl), relay);
    const publication = await publishWhip(
      {
        whipUrl,
        ...access,
        audio: { sampleRate: 48_000, channels: 2, bitrateKbps: SOUND_KBPS },
        ...(half && { video: { maxBitrateKbps: half.kbps } }),
      },
      {
        stream: new MediaStream(half ? [tap.track, half.renderer.track] : [tap.track]),
        signal,
        tuneAnswerOpus: true,
        allowAudioOnly: true,
        onConnectionStateChange: loseWith(lost, signal),
      },
    );
    signal.addEventListener('abort', () => void publication.stop());
    if (signal.aborted) return void publication.stop();
    loseWhenHungUp(publication.peer, lost, signal);
    if (half) half.renderer.onTrackReplaced(() => lost('the picture was replaced'));
    addLog(`[return] publishing to ${relay.guestName || contributionId}`);
  };

  const startFeed = (relay: RelayRecord, hasPicture: boolean) => {
    const ending = new AbortController();
    const { id } = relay;
    const name = relay.guestName || relay.contributionId;
    keepConnected({
      store,
      ended: ending.signal,
      // Look the relay up again: its token may be newer.
      connect: async (attempt) => {
        await sendTo(store.getState().relays.find((now) => now.id === id) ?? relay, hasPicture, attempt);
        if (!attempt.signal.aborted) noteReached(id, true);
      },
      onLost: () => noteReached(id, false),
      onFailure: (problem, pauseMs) => {
        addLog(`[return] ${name}: ${problem} - retrying in ${Math.round(pauseMs / 1000)}s`);
        noteReached(id, false);
      },
    });
    return () => ending.abort();
  };

  const losePicture = (isLost: boolean) => {
    if (isPictureLost === isLost) return;
    isPictureLost = isLost;
    follow();
  };
  const startPicture = (look: string, target: PictureTarget): SharedPicture => {
    const ending = new AbortController();
    const { isForAudience = false } = target;
    const started = { look, target, end: () => ending.abort() };
    keepConnected({
      store,
      ended: ending.signal,
      connect: async (attempt) => {
        await publishReturnPicture(means, started.target, attempt);
        if (attempt.signal.aborted) return;
        addLog('[return] publishing the program picture once for every guest');
        noteReached(THE_ROOM, true);
        losePicture(false);
      },
      // Guests of the Studio's own show still have their sound.
      onLost: () => isForAudience && noteReached(THE_ROOM, false),
      onFailure: (problem, pauseMs, failures) => {
        if (isForAudience) noteReached(THE_ROOM, false);
        const retry = `retrying in ${Math.round(pauseMs / 1000)}s`;
        addLog(`[return] the guests' picture could not start: ${problem} - ${retry}`);
        if (failures >= FAILURES_BEFORE_HALF) losePicture(true);
      },
    });
    return started;
  };
  const endPicture = () => {
    picture?.end();
    picture = undefined;
    isPictureLost = false;
  };

  const followPicture = (target: PictureTarget | undefined, state: StudioState) => {
    if (!target) {
      // An audience does not come back, and the lost connection would count as a failure.
      if (picture?.target.isForAudience) endPicture();
      if (picture) restingPicture ??= setTimeout(endPicture, PICTURE_KEPT_MS);
      return;
    }
    clearTimeout(restingPicture);
    restingPicture = undefined;
    const look = lookOf(target, state);
    if (picture?.look === look) {
      // Used if the picture has to be published again: the credentials of a guest who has left no longer work.
      picture.target = target;
      return;
    }
    picture?.end();
    picture = startPicture(look, target);
  };

  const follow = () => {
    const state = store.getState();
    const isLeading = leadsProduction(state);
    const guests = isLeading ? state.relays.filter(getsReturn) : [];
    const target = (isLeading && audienceTargetOf(state)) || pictureTargetOf(guests);
    // Another Studio leads now and sends to the same address. Stop at once, or the two would end each other's picture.
    if (!isLeading) endPicture();
    followPicture(target, state);

    const hasPicture = !target || isPictureLost;
    // A picture that goes with the sound keeps the bus with which it was opened, so a new bus needs a new connection.
    const bus = hasPicture ? returnBusOf(state) : '';
    const wanted = new Map(
      guests.map((relay) => {
        const look = [withStreamAlone(feedOf(relay).whipUrl ?? ''), bus].join(' ');
        return [relay.id, { relay, look }];
      }),
    );
    const { unreached } = state;
    const stillWanted = unreached.filter((who) => (who === THE_ROOM ? target?.isForAudience : wanted.has(who)));
    if (stillWanted.length < unreached.length) patch(store, { unreached: stillWanted });
    for (const [id, { look, end }] of feeds) {
      if (wanted.get(id)?.look === look) continue;
      feeds.delete(id);
      end();
    }
    for (const [id, { relay, look }] of wanted)
      if (!feeds.has(id)) feeds.set(id, { look, end: startFeed(relay, hasPicture) });
  };

  const stop = watchFields(
    store,
    ['relays', 'remoteProduction', 'audiencePicture', 'system', 'quality', 'studioScreenMode', 'programTakeEpoch'],
    follow,
  );
  follow();
  return {
    dispose: () => {
      stop();
      clearTimeout(restingPicture);
      endPicture();
      for (const { end } of feeds.values()) end();
      feeds.clear();
    },
  };
};
