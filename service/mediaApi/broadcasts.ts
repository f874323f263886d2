import { randomBytes } from 'node:crypto';
import { newId } from '../accounts/accounts';
import type { SignedIn } from '../accounts/signIns';
import { Refusal } from '../http/refusal';
import { type BroadcastVideo, type createMediaServer, isSameTarget, type MediaEvent } from '../media';
import type { Plain } from '../plain/differences';
import { type Destination, isOwnServer } from './destinations';

export type CreateMediaServer = typeof createMediaServer;

/** Of a slow service, from the first picture on. */
const LIVE_AFTER_MS = 5000;

export const REPLACED = 'webrtc_owner_replaced_by_new_broadcast';
export const ENDED_BY_OWNER = 'ended_by_owner';
export const FAILED = 'failed';

export type Broadcast = {
  id: string;
  accountId: string;
  signInId: string;
  title: string;
  source: string;
  /** The address that the Studio called. */
  calledAt: string;
  /** These tokens admit one publisher and any number of viewers, and nobody else. */
  publishToken: string;
  viewToken: string;
  destinations: Destination[];
  /** It brings back a show that has been on air, without a press. */
  isRecovery: boolean;
  /** Set when media arrives: until then nothing is on air. */
  startedAt?: string;
  endReason?: string;
};

export type NewBroadcast = Pick<Broadcast, 'title' | 'source' | 'calledAt' | 'destinations' | 'isRecovery'> & {
  video: BroadcastVideo;
};

/** The answer to an account that is live from another sign-in. */
export type OtherDevice = { answer: 'refuse' | 'replace'; title: string; message: string };

const OTHER_DEVICE: OtherDevice = {
  answer: 'refuse',
  title: 'Vero open on another device',
  message:
    'You already have a live open on another device. End it there first, and then you can go live from here. If that device has stopped working, try again in 20 seconds.',
};

const ENDED_ELSEWHERE = {
  title: 'This live is over',
  message: 'Another device of yours has continued this live, and has ended it. To go live again, press GO VERO.',
};

/** With this code, the Studio does not try again by itself. */
const openElsewhere = ({ title, message }: Pick<OtherDevice, 'title' | 'message'>): Refusal =>
  new Refusal(409, message, { code: 'VERO_OPEN_ON_ANOTHER_DEVICE', title });

const ISSUES = {
  'destination-started': 'destination_recovered',
  'destination-recovered': 'destination_recovered',
  'destination-failed': 'destination_failed',
  'destination-slow': 'destination_slow',
};

type Given = {
  createMediaServer: CreateMediaServer;
  plain: Plain;
  /** Tells the Studio that watches this broadcast. */
  tell: (broadcastId: string, event: string, payload: unknown) => void;
  onLive: (broadcast: Broadcast) => void;
};

export const createBroadcasts = ({ createMediaServer, plain, tell, onLive }: Given) => {
  const broadcasts = new Map<string, Broadcast>();
  /** By account: ended broadcasts that may still be sending their last seconds. */
  const leaving = new Map<string, Promise<unknown>>();
  let otherDevice = OTHER_DEVICE;
  let isLiveWithheld = false;

  const isRunning = (broadcast: Broadcast | undefined): broadcast is Broadcast =>
    broadcast !== undefined && broadcast.endReason === undefined;
  const change = (broadcast: Broadcast, fields: Partial<Broadcast>): Broadcast => {
    const changed = { ...broadcast, ...fields };
    broadcasts.set(broadcast.id, changed);
    return changed;
  };

  const end = async (broadcast: Broadcast, reason: string): Promise<void> => {
    change(broadcast, { endReason: reason, destinations: [] });
    tell(broadcast.id, 'stream-finished', { reason });
    const closed = media.close(broadcast.id);
    leaving.set(
      broadcast.accountId,
      Promise.allSettled([leaving.get(broadcast.accountId), closed]).then(() => {}),
    );
    await closed;
  };

  const onDestinationEvent = (broadcast: Broadcast, event: Extract<MediaEvent, { destinationId: string }>) => {
    const { kind, destinationId, message } = event;
    const affected = broadcast.destinations.find((destination) => destination.destinationId === destinationId);
    if (!affected) return;
    const state: Destination['state'] = kind === 'destination-failed' ? 'failed' : 'publishing';
    const destinations = broadcast.destinations.map((other) => (other === affected ? { ...other, state } : other));
    change(broadcast, { destinations });
    // A start as planned is not an issue.
    if (kind === 'destination-started' && affected.state === 'connecting') return;
    tell(broadcast.id, 'stream-issue', {
      type: ISSUES[kind],
      // A service that numbers the operator's own servers itself can only name them.
      ...(!(plain.has('list') && isOwnServer(affected)) && { destinationId, externalId: destinationId }),
      platform: affected.platform,
      destinationName: affected.destinationName,
      message: kind === 'destination-failed' ? (affected.failure ?? message) : message,
    });
  };

  const goLive = (broadcastId: string): void => {
    const broadcast = broadcasts.get(broadcastId);
    if (!isRunning(broadcast) || broadcast.startedAt || isLiveWithheld) return;
    const live = change(broadcast, { startedAt: new Date().toISOString() });
    tell(live.id, 'stream-live', { streamId: live.id });
    onLive(live);
  };

  const onEvent = (event: MediaEvent): void => {
    const broadcast = broadcasts.get(event.broadcastId);
    if (!isRunning(broadcast)) return;
    if (event.kind === 'media-lost') {
      end(broadcast, 'publisher_lost').catch(console.error);
    } else if (event.kind === 'media-started') {
      if (plain.has('slow')) setTimeout(goLive, LIVE_AFTER_MS, broadcast.id);
      else goLive(broadcast.id);
    } else onDestinationEvent(broadcast, event);
  };
  const media = createMediaServer({ onEvent });

  /** An account has one broadcast. Its other sign-ins are protected while they are on air. */
  const checkOtherDevices = (own: Broadcast[], signInId: string): void => {
    const isElsewhere = own.some((other) => isRunning(other) && other.startedAt && other.signInId !== signInId);
    if (isElsewhere && otherDevice.answer === 'refuse') throw openElsewhere(otherDevice);
  };
  /** A show that another sign-in has continued and ended must not come back by itself. */
  const checkNotEnded = (own: Broadcast[], signInId: string): void => {
    const isOver = own.some(
      (other) =>
        other.endReason === ENDED_BY_OWNER && (other.startedAt || other.isRecovery) && other.signInId !== signInId,
    );
    if (isOver) throw openElsewhere(ENDED_ELSEWHERE);
  };
  const replace = (own: Broadcast[]): Promise<unknown> => {
    const running = own.filter(isRunning);
    const ended = own.filter(({ endReason }) => endReason);
    for (const { id } of ended) broadcasts.delete(id);
    return Promise.all(running.map((other) => end(other, REPLACED)));
  };

  return {
    media,
    open: async ({ account, signIn }: SignedIn, { video, ...given }: NewBroadcast): Promise<Broadcast> => {
      const own = [...broadcasts.values()].filter(({ accountId }) => accountId === account.id);
      checkOtherDevices(own, signIn.id);
      if (given.isRecovery) checkNotEnded(own, signIn.id);
      const replaced = replace(own);
      const broadcast: Broadcast = {
        ...given,
        id: newId(),
        accountId: account.id,
        signInId: signIn.id,
        publishToken: randomBytes(24).toString('base64url'),
        viewToken: randomBytes(24).toString('base64url'),
      };
      broadcasts.set(broadcast.id, broadcast);
      // A destination accepts one sender at a time, so the old one must have disconnected.
      await Promise.all([replaced, leaving.get(account.id)]);
      const targets = given.destinations.map(({ target }) => target);
      if (isRunning(broadcasts.get(broadcast.id))) media.open(broadcast.id, video, targets);
      return broadcast;
    },
    find: (id: string): Broadcast | undefined => broadcasts.get(id),
    findRunning: (id: string): Broadcast | undefined => {
      const broadcast = broadcasts.get(id);
      return isRunning(broadcast) ? broadcast : undefined;
    },
    findLive: (accountId: string): Broadcast | undefined =>
      [...broadcasts.values()].find(
        (broadcast) => broadcast.accountId === accountId && isRunning(broadcast) && broadcast.startedAt !== undefined,
      ),
    isOnAir: (signInId: string): boolean =>
      [...broadcasts.values()].some(
        (broadcast) => broadcast.signInId === signInId && isRunning(broadcast) && broadcast.startedAt !== undefined,
      ),
    end,
    /** The owner ends the show of a broadcast that has broken off. */
    endShow: (id: string): void => {
      const broadcast = broadcasts.get(id);
      if (broadcast && broadcast.endReason !== REPLACED) change(broadcast, { endReason: ENDED_BY_OWNER });
    },
    setDestinations: (broadcast: Broadcast, given: Destination[]): Broadcast => {
      const destinations = given.map((one): Destination => {
        const known = broadcast.destinations.find((other) => other.destinationId === one.destinationId);
        // A destination with a new address starts again. A failed one stays failed until it reports.
        const isKept = known && (known.state === 'failed' || isSameTarget(known.target, one.target));
        return isKept ? { ...one, state: known.state } : one;
      });
      media.setDestinations(
        broadcast.id,
        destinations.map(({ target }) => target),
      );
      return change(broadcast, { destinations });
    },
    setOtherDevice: (given: Partial<OtherDevice>): void => {
      otherDevice = { ...OTHER_DEVICE, ...given };
    },
    withholdLive: (isWithheld: boolean): void => {
      isLiveWithheld = isWithheld;
    },
    dispose: () => media.dispose(),
  };
};
export type Broadcasts = ReturnType<typeof createBroadcasts>;
