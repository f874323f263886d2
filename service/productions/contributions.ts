import { type Account, type Accounts, newId } from '../accounts/accounts';
import type { SignedIn } from '../accounts/signIns';
import { asFields, asNumber, asText, type Fields } from '../http/fields';
import { Refusal } from '../http/refusal';
import type { Plain } from '../plain/differences';
import { type Invites, needNickname } from './invites';
import { type Presence, REPORTED, type Sign } from './presence';
import type { Contribution, EndReason, Invite, Production } from './records';
import type { Store } from './store';
import type { Streams } from './streams';
import { startPart, whyClosed, withDecision, withMicrophone } from './webinars';

const METRICS = ['bitrateKbps', 'fps', 'width', 'height', 'rttMs', 'packetLossPct', 'audioLevel'];
const TALLIES = ['idle', 'preview', 'program'] as const;

const readMetrics = (given: unknown): Record<string, number> =>
  Object.fromEntries(
    METRICS.flatMap((name) => {
      const number = asNumber(asFields(given)[name]);
      return number === undefined ? [] : [[name, number]];
    }),
  );

const oneOf = <Word extends string>(words: readonly Word[], given: unknown, refusal: string): Word => {
  const found = words.find((word) => word === given);
  if (!found) throw new Refusal(400, refusal);
  return found;
};

/** For one account with one link, so that nobody can fill a room alone. */
const MOST_PLACES = 3;
type Device = { deviceId: string; signInId: string };

/** Whoever is back after this time has been away for the host, too. */
const RETURNS_WITHIN_MS = 60_000;
const HAS_LEFT: EndReason[] = ['left', 'away', 'host-gone'];

type Given = {
  store: Store;
  accounts: Accounts;
  invites: Invites;
  presence: Presence;
  streams: Streams;
  plain: Plain;
};

/** Whether they have come, left or been turned away since the doors of the webinar opened. */
const isOfThisRoom = ({ createdAt, endedAt = createdAt }: Contribution, { webinar }: Production): boolean =>
  Boolean(webinar?.openedAt) && endedAt >= (webinar?.openedAt ?? '');

/** They left a moment ago, perhaps only to load their page again. A lost guest has been away for longer. */
const hasJustLeft = ({ endReason, endedAt = '' }: Contribution): boolean =>
  endReason === 'left' && Date.now() - Date.parse(endedAt) < RETURNS_WITHIN_MS;

/** Also for whoever is at the door again, after they have been away. */
const wasLetIn = ({ admissionStatus, hostedBy }: Contribution): boolean =>
  admissionStatus === 'approved' || hostedBy !== undefined;

/**
 * Nobody has removed them, so they have their place once they are let in. Whoever took part before keeps it even if the
 * host declines them at the door, perhaps by mistake.
 */
const hasPlace = ({ endReason, hostedBy }: Contribution): boolean =>
  !endReason || HAS_LEFT.includes(endReason) || (endReason === 'declined' && hostedBy !== undefined);

/** They were let in under another name, and the host has not answered about this one. */
const isRenamed = ({ id }: Invite, place: Contribution | undefined, label: string): boolean =>
  place !== undefined &&
  wasLetIn(place) &&
  (place.label !== label || (place.admissionStatus === 'pending' && place.inviteId === id));

/** The host let them in after all, but their program had already left. */
const isForgiven = (last: Contribution | undefined, label: string): boolean =>
  last?.endReason === 'declined' && last.admissionStatus === 'approved' && last.label === label;

/** The guests of all productions: how they join, the host's decisions about them, and how they leave. */
export const createContributions = ({ store, accounts, invites, presence, streams, plain }: Given) => {
  const of = (productionId: string): Contribution[] =>
    store.all('contributions').filter((contribution) => contribution.productionId === productionId);
  /** The guests who have neither left nor been removed. */
  const present = (productionId: string): Contribution[] => of(productionId).filter(({ endReason }) => !endReason);
  const expected = (productionId: string): Contribution[] => of(productionId).filter(hasPlace);
  const change = (contribution: Contribution, changes: Partial<Contribution>): Contribution =>
    store.put('contributions', { ...contribution, ...changes });

  /** Whether they have come by the link of a webinar, and not as a guest of the Studio. */
  const isForWebinar = ({ inviteId }: Contribution): boolean =>
    store.find('invites', inviteId)?.webinarRole !== undefined;

  const end = async (contribution: Contribution, endReason: EndReason): Promise<Contribution> => {
    const ended = change(contribution, { endReason, endedAt: new Date().toISOString(), tallyState: 'idle' });
    presence.forget(ended.id);
    await streams.cut(ended);
    return ended;
  };

  const placesOf = (invite: Invite, account: Account): Contribution[] =>
    present(invite.productionId).filter((one) => one.inviteId === invite.id && one.userId === account.id);
  /**
   * A person who was here a moment ago gets the same place back, admitted or not. On another computer they take over
   * their first place only if the invite has no other.
   */
  const findPlace = (invite: Invite, account: Account, device: Device): Contribution | undefined => {
    const places = placesOf(invite, account);
    const silent = places.filter(presence.isSilent);
    return (
      places.find(({ deviceId }) => deviceId === device.deviceId) ??
      silent.find(({ signInId }) => signInId === device.signInId) ??
      (invites.statusOf(invite) === 'used' ? silent[0] : undefined)
    );
  };

  /** The people of a webinar are known until its room closes, the Studio's own guests until the production ends. */
  const isOfThisShow = (one: Contribution, production: Production): boolean =>
    !isForWebinar(one) || isOfThisRoom(one, production);
  /**
   * The place that this person has left, and that nobody has taken from them. One account may have several cameras, each
   * with its own link, so the account alone decides only if it has one place in this show.
   */
  const findLeft = (invite: Invite, account: Account, production: Production, { signInId }: Device) => {
    const own = expected(production.id).filter(
      (one) =>
        one.userId === account.id &&
        isForWebinar(one) === (invite.webinarRole !== undefined) &&
        isOfThisShow(one, production),
    );
    const left = own.filter(({ endReason }) => endReason);
    const byThisInvite = left.filter(({ inviteId }) => inviteId === invite.id);
    return (
      byThisInvite.findLast((one) => one.signInId === signInId) ??
      byThisInvite.at(-1) ??
      left.findLast((one) => one.signInId === signInId) ??
      (own.length === 1 ? left[0] : undefined)
    );
  };
  const findOwnPlace = (invite: Invite, account: Account, production: Production, device: Device) =>
    findPlace(invite, account, device) ?? findLeft(invite, account, production, device);

  /** Finds the production of an invite, or refuses with the reason why this person cannot join by it. */
  const checkInvite = (invite: Invite, account: Account, device: Device): Production => {
    const production = store.find('productions', invite.productionId);
    if (!production || production.endedAt)
      throw new Refusal(410, 'This production has ended. For a new show, ask the host for a new link.', {
        code: 'ENDED',
      });
    const status = invites.statusOf(invite);
    const earlier = of(production.id).filter(({ userId }) => userId === account.id);
    const byThisInvite = earlier.filter(({ inviteId }) => inviteId === invite.id);
    const place = findOwnPlace(invite, account, production, device);
    // What closes a link is for newcomers, and for those whom the host has declined.
    const isExpected =
      place !== undefined && (!place.endReason || (HAS_LEFT.includes(place.endReason) && wasLetIn(place)));
    if ((status === 'revoked' || status === 'expired') && !isExpected)
      throw new Refusal(410, 'This invite no longer works. Ask the host for a new one.', { code: 'INVITE_CLOSED' });
    if (invite.invitee && invite.invitee.userId !== account.id)
      throw new Refusal(403, 'This invite is for somebody else.', { code: 'INVITE_FORBIDDEN' });
    if (byThisInvite.some((one) => one.endReason === 'revoked' && isOfThisShow(one, production)))
      throw new Refusal(403, 'The host has removed you. Ask for a new invite.', { code: 'INVITE_FORBIDDEN' });
    if (earlier.some((one) => one.declinedForGood && isOfThisRoom(one, production)))
      throw new Refusal(403, 'The host has declined your request to join.', { code: 'INVITE_FORBIDDEN' });
    if (status === 'used' && !isExpected) {
      const isHere = byThisInvite.some(({ endReason }) => !endReason);
      const words = isHere
        ? 'You have joined by this invite already. Leave there first.'
        : 'This invite is already in use. Ask the host for a new one.';
      throw new Refusal(409, words, { code: 'INVITE_USED' });
    }
    return production;
  };

  /**
   * A person whom the host has removed may return by the same link with another account, so the link then admits nobody
   * without a decision. They may also have an earlier link.
   */
  const letsIn = (invite: Invite, account: Account): boolean => {
    const isClosedBy = ({ inviteId, userId, endReason, endedAt = '' }: Contribution) =>
      endReason === 'revoked' && (inviteId === invite.id || (userId === account.id && endedAt > invite.createdAt));
    return invite.autoApprove && !invite.revokedAt && !of(invite.productionId).some(isClosedBy);
  };

  const findPresent = (production: Production, id: string): Contribution => {
    const contribution = store.find('contributions', id);
    if (contribution?.productionId !== production.id) throw new Refusal(404, 'This guest was not found.');
    if (contribution.endReason) throw new Refusal(409, 'This guest has left.', { code: 'GUEST_LEFT' });
    return contribution;
  };

  /** A webinar without a waiting room admits everybody. */
  const isLetIn = ({ webinarRole }: Invite, { webinar }: Production): boolean =>
    webinarRole !== undefined && webinar?.waitingRoom === false;

  return {
    of,
    present,
    expected,
    /** The guests who are present. In a webinar, also those whom the host has turned away, until they ask again. */
    listed: (production: Production): Contribution[] => {
      const all = of(production.id);
      const newest = new Map(all.map((one) => [one.userId, one]));
      const isTurnedAway = (one: Contribution) =>
        isOfThisRoom(one, production) &&
        one.endReason === 'declined' &&
        one.admissionStatus === 'declined' &&
        isForWebinar(one) &&
        newest.get(one.userId) === one;
      const isStillListed = (one: Contribution) => plain.has('list') && hasJustLeft(one);
      return all.filter((one) => !one.endReason || isTurnedAway(one) || isStillListed(one));
    },
    end,
    checkInvite,
    change,
    findPresent,
    join: (invite: Invite, { account, signIn }: SignedIn, given: Fields): Contribution => {
      needNickname(account, 'before you join');
      const sourceType = oneOf(['camera', 'screen'], given.sourceType, 'Guests share their camera or their screen.');
      const deviceId = asText(given.deviceId).slice(0, 160);
      const device = { deviceId, signInId: signIn.id };
      const production = checkInvite(invite, account, device);
      const label = asText(given.label).slice(0, 80) || account.fullName || account.nickname;
      const client = asText(given.client).slice(0, 40);
      const own = findOwnPlace(invite, account, production, device);
      if ((!own || own.endReason) && placesOf(invite, account).length >= MOST_PLACES)
        throw new Refusal(409, 'You have joined on three devices already. Leave on one of them first.');
      // A newcomer takes over nothing. The earlier contribution stays until its silence is noticed.
      const place = plain.has('fresh') ? undefined : own;
      const earlier = of(production.id).filter(({ userId }) => userId === account.id);
      const declined = earlier.filter((one) => one.endReason === 'declined' && isOfThisShow(one, production));
      // The room has closed since, and opened again. The host should not let them in among all the others.
      const wasRemoved = invite.webinarRole !== undefined && earlier.findLast(isForWebinar)?.endReason === 'revoked';
      // Viewers read the name, so the host is asked about a new one.
      const known = place?.label === label ? place : undefined;
      const autoApproved = letsIn(invite, account) && !isRenamed(invite, place, label);
      const wasInside = invite.webinarRole !== undefined && known?.admissionStatus === 'approved';
      const isAdmitted = autoApproved || isLetIn(invite, production) || wasInside || isForgiven(earlier.at(-1), label);
      const isStillHere = known && (!known.endReason || hasJustLeft(known));
      const joined = { ...device, label, sourceType, client, inviteId: invite.id, endReason: null, endedAt: undefined };
      const contribution =
        isStillHere && (known.admissionStatus === 'approved' || !isAdmitted)
          ? change(known, joined)
          : store.put('contributions', {
              id: newId(),
              createdAt: new Date().toISOString(),
              controls: { audioMuted: false, videoMuted: false, revision: 0 },
              videoMuted: false,
              mirrored: false,
              // Whoever comes back later is still the same guest, with the same mute.
              ...place,
              ...joined,
              ...((place?.endReason === 'left' || place?.endReason === 'declined') && {
                backSince: new Date().toISOString(),
              }),
              productionId: production.id,
              userId: account.id,
              tallyState: 'idle',
              admissionStatus: isAdmitted ? 'approved' : 'pending',
              hostedBy: isAdmitted ? invite.signInId : place?.hostedBy,
              autoApproved,
              askedAgain: Math.max(Number(wasRemoved), ...declined.map((one) => one.askedAgain + 1)),
              declinedForGood: false,
              webinar: invite.webinarRole && startPart(invite.webinarRole, production),
            });
      presence.see(contribution.id, { status: 'connecting', metrics: {} });
      return contribution;
    },

    /** For calls that only the guest may make. */
    findOwn: (account: Account, id: string): Contribution => {
      const contribution = store.find('contributions', id);
      if (contribution?.userId !== account.id) throw new Refusal(404, 'This contribution was not found.');
      return contribution;
    },
    heartbeat: (contribution: Contribution, given: Fields): Contribution => {
      const { endReason } = contribution;
      const production = store.find('productions', contribution.productionId);
      if (endReason === 'production-ended') {
        const words = contribution.webinar && production ? whyClosed(production) : 'This production has ended.';
        throw new Refusal(403, words, { code: 'ENDED' });
      }
      if (endReason === 'declined') throw new Refusal(403, 'The host did not let you in.', { code: 'DECLINED' });
      if (endReason === 'revoked') throw new Refusal(403, 'The host has removed you.', { code: 'REVOKED' });
      if (endReason) return contribution;
      const status: Sign['status'] = oneOf(REPORTED, given.status, 'Invalid contribution heartbeat status.');
      presence.see(contribution.id, { status, metrics: readMetrics(given.metrics) });
      const { videoMuted = contribution.videoMuted, mirrored = contribution.mirrored } = given;
      const webinar =
        contribution.webinar && production && withMicrophone(contribution.webinar, status === 'vero', production);
      const isSame = videoMuted === contribution.videoMuted && mirrored === contribution.mirrored;
      if (isSame && webinar === contribution.webinar) return contribution;
      const changed = change(contribution, {
        videoMuted: videoMuted === true,
        mirrored: mirrored === true,
        ...(webinar && { webinar }),
      });
      streams.applyControls(changed);
      return changed;
    },
    leave: async (contribution: Contribution): Promise<Contribution> =>
      contribution.endReason ? contribution : end(contribution, 'left'),

    /** `signInId`: the Studio whose operator has decided. */
    admit: async (production: Production, id: string, given: Fields, signInId: string): Promise<Contribution> => {
      const admissionStatus = oneOf(['approved', 'declined'], given.status, 'status must be approved or declined.');
      const known = store.find('contributions', id);
      // Their program has left. They get in as soon as they ask again.
      if (known?.productionId === production.id && known.endReason === 'declined')
        return change(known, {
          admissionStatus,
          declinedForGood: admissionStatus === 'declined' && known.declinedForGood,
        });
      const guest = findPresent(production, id);
      if (admissionStatus === 'approved') return change(guest, { admissionStatus, hostedBy: signInId });
      return end(change(guest, { admissionStatus, declinedForGood: given.declineFor === 'webinar' }), 'declined');
    },
    /** The waiting room of the webinar is off now. */
    admitAll: (production: Production): void => {
      for (const one of present(production.id)) {
        const invite = store.find('invites', one.inviteId);
        if (one.admissionStatus === 'pending' && invite && isLetIn(invite, production))
          change(one, { admissionStatus: 'approved' });
      }
    },
    setTally: (production: Production, id: string, given: Fields): Contribution => {
      const tallyState = oneOf(TALLIES, given.tallyState, 'Tally state must be Idle, Preview, or Vero.');
      const contribution = findPresent(production, id);
      if (tallyState !== 'idle' && contribution.admissionStatus !== 'approved')
        throw new Refusal(409, 'This guest has not been let in.', { code: 'NOT_ADMITTED' });
      return change(contribution, { tallyState });
    },
    setControls: (production: Production, id: string, { audioMuted, videoMuted }: Fields): Contribution => {
      if (typeof audioMuted !== 'boolean' && typeof videoMuted !== 'boolean')
        throw new Refusal(400, 'audioMuted or videoMuted must be a boolean.');
      const contribution = findPresent(production, id);
      const { controls } = contribution;
      const changed = change(contribution, {
        controls: {
          audioMuted: typeof audioMuted === 'boolean' ? audioMuted : controls.audioMuted,
          videoMuted: typeof videoMuted === 'boolean' ? videoMuted : controls.videoMuted,
          revision: controls.revision + 1,
        },
      });
      if (changed.controls.audioMuted !== controls.audioMuted) streams.sendAnew(changed);
      streams.applyControls(changed);
      return changed;
    },
    /** Works even for a guest who has just left, and closes their way back by that invite. */
    revoke: async (production: Production, id: string): Promise<Contribution> => {
      const contribution = store.find('contributions', id);
      if (contribution?.productionId !== production.id) throw new Refusal(404, 'This guest was not found.');
      const invite = store.find('invites', contribution.inviteId);
      // Somebody in the audience may hold more than one place.
      const others = invite?.webinarRole
        ? expected(production.id).filter((one) => one.userId === contribution.userId && one !== contribution)
        : [];
      await Promise.all(others.map((other) => end(other, 'revoked')));
      return end(contribution, 'revoked');
    },

    isForWebinar,
    /** The host's decision about somebody's part in a webinar. */
    decide: (contribution: Contribution, { closeMic, ...given }: Fields): Contribution =>
      change(contribution, {
        // A guest of the Studio has no way to open it again. The host holds their sound back instead.
        webinar: withDecision(contribution.webinar, isForWebinar(contribution) ? { ...given, closeMic } : given),
      }),

    /** The fields of a contribution that everybody may know. */
    shown: (contribution: Contribution) => {
      const {
        deviceId: _deviceId,
        declinedForGood: _declinedForGood,
        signInId: _signInId,
        hostedBy: _hostedBy,
        endedAt: _endedAt,
        backSince: _backSince,
        client,
        endReason,
        webinar,
        ...shown
      } = contribution;
      return {
        ...shown,
        ...(webinar && {
          webinarRole: webinar.role,
          permissions: webinar.permissions,
          micOpen: webinar.isMicOpen,
          handRaisedAt: webinar.handRaisedAt,
          shareRequestedAt: webinar.shareRequestedAt,
          asked: webinar.asked,
        }),
        status: presence.statusOf(contribution),
        endedReason: endReason,
        contributorProfile: accounts.find(contribution.userId)?.publicProfile ?? null,
        remoteAudioMuted: contribution.controls.audioMuted,
        // Only in a webinar do the host's keys work through the guest's own program.
        webClient: client === 'studio_web' && isForWebinar(contribution),
      };
    },
  };
};
