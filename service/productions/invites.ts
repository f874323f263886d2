/*
 * Makes, finds and changes invites, which live in the shared store. An invite is either open, with
 * a number of places, or meant for one invitee, who has to answer in time. For an invitee,
 * `create` starts a short deadline, `waitingFor` and `findWaiting` offer the invite to that
 * account, `hold` extends the deadline, and `accept` or `decline` ends the wait. The status is not
 * stored but worked out at each reading from the times and the guests inside. Changes store a
 * copy, so callers must go on with the invite they get back.
 */
import { randomInt } from 'node:crypto';
import { type Account, type Accounts, newId } from '../accounts/accounts';
import type { InviteSettings } from '../accounts/inviteSettings';
import type { SignedIn } from '../accounts/signIns';
import { asNumber, asText, type Fields } from '../http/fields';
import { Refusal } from '../http/refusal';
import type { Presence } from './presence';
import type { Invite, Invitee, Production } from './records';
import type { Store } from './store';

const LASTS_MINUTES = 1440;
const WEBINAR_ROLES = ['attendee', 'speaker', 'cohost'] as const;
/**
 * Runs beside `expiresAt`: an invitation still pending after two minutes reads as expired, even if
 * the invite itself would last a day.
 */
const ANSWER_WITHIN_MS = 2 * 60 * 1000;
/** After pressing "Approve", a person may still have to choose a nickname. */
const HELD_FOR_MS = 5 * 60 * 1000;
/** Leaves out characters that are easily confused when a code is read out. */
const CODE_CHARACTERS = 'ABCDEFGHJKLMNPQRSTUVWXYZ23456789';
/**
 * The 32 characters in 8 places allow 2^40 codes. They are capitals and digits only, which
 * `withCode` relies on when it tidies what was typed.
 */
const newCode = (): string =>
  Array.from({ length: 8 }, () => CODE_CHARACTERS[randomInt(CODE_CHARACTERS.length)]).join('');

type InviteStatus = 'active' | 'used' | 'expired' | 'revoked';

const later = (milliseconds: number): string => new Date(Date.now() + milliseconds).toISOString();
/**
 * The exact moment counts as passed. A time that cannot be parsed gives NaN and so counts as not
 * passed.
 */
const hasPassed = (time: string): boolean => Date.parse(time) <= Date.now();

/**
 * Only a missing value gets `otherwise`. Anything else must be a whole number within the limits,
 * both included: with 5 to 1440, 5 passes, while 4 and 7.5 are refused.
 */
const wholeNumber = (given: unknown, name: string, lowest: number, highest: number, otherwise: number): number => {
  const number = given === undefined ? otherwise : asNumber(given);
  if (number === undefined || !Number.isInteger(number) || number < lowest || number > highest)
    throw new Refusal(400, `${name} must be an integer between ${lowest} and ${highest}.`);
  return number;
};

/** Guests and hosts find each other by nickname. The Studio asks for one when a refusal has this code. */
export const needNickname = ({ nickname, category }: Account, purpose: string): void => {
  if (!nickname || !category) throw new Refusal(403, `Choose a nickname ${purpose}.`, { code: 'HANDLE_REQUIRED' });
};

type Given = { store: Store; accounts: Accounts; settings: InviteSettings; presence: Presence };

/** `contributions.ts` decides who may join by an invite. */
export const createInvites = ({ store, accounts, settings, presence }: Given) => {
  /** Counts the places in use. A guest who leaves frees one. */
  const countUses = (invite: Invite): number =>
    store
      .all('contributions')
      .filter(({ inviteId, endReason }) => inviteId === invite.id && !endReason)
      .filter((contribution) => invite.reserveSeats || !presence.isSilent(contribution)).length;

  // The order decides when several apply: revoked comes before expired, and expired before used.
  // An accepted invitation is no longer bound by `respondBy` here, only by `expiresAt`.
  const statusOf = (invite: Invite): InviteStatus => {
    if (invite.revokedAt) return 'revoked';
    const isUnanswered = invite.invitee?.response === 'pending' && hasPassed(invite.invitee.respondBy);
    if (isUnanswered || hasPassed(invite.expiresAt)) return 'expired';
    // Being used is not final. With `maxUses` 2 and two guests inside it is used, and when one
    // leaves it is active again.
    return countUses(invite) >= invite.maxUses ? 'used' : 'active';
  };

  // `create` does not come here for `ownComputer`, as the check against inviting oneself would
  // refuse it.
  const findInvitee = (owner: Account, name: string): Account => {
    const found = accounts.findNamed(name);
    if (found.id === owner.id) throw new Refusal(400, 'You cannot invite yourself.');
    settings.check(found, owner);
    return found;
  };

  /** Accepts a code as people type it or read it out. */
  const withCode = (given: unknown): Invite | undefined => {
    // "abcd-efg 2" becomes "ABCDEFG2". The status is not looked at, so revoked and expired invites
    // are found as well.
    const code = asText(given)
      .replace(/[^a-z0-9]/gi, '')
      .toUpperCase();
    return store.all('invites').find((invite) => invite.code === code);
  };
  // Writes the whole invite, so an outdated copy would bring its old fields back.
  const change = (invite: Invite, changes: Partial<Invite>): Invite => store.put('invites', { ...invite, ...changes });
  const answer = (invite: Invite, changes: Partial<Invitee>): Invite =>
    change(invite, { invitee: invite.invitee && { ...invite.invitee, ...changes } });

  /** A person who has accepted but not joined yet may have missed the answer with the code. */
  const isWaitingFor = ({ account, signIn }: SignedIn, invite: Invite): boolean => {
    const { userId, response, respondBy = '' } = invite.invitee ?? {};
    // Only the sign-in that accepted sees it again, and only until `respondBy`, which accepting
    // does not move. Held at 12:00 and accepted at 12:01, it is offered until 12:05, or until the
    // guest is inside and the single place is used.
    const isRepeated = response === 'accepted' && invite.acceptedBy === signIn.id && !hasPassed(respondBy);
    return userId === account.id && (response === 'pending' || isRepeated) && statusOf(invite) === 'active';
  };

  return {
    statusOf,
    // Every check comes before the invite is stored, so a refusal leaves nothing behind. An
    // `expiresAt` from the caller wins over the minutes, which are checked all the same.
    create: (
      owner: Account,
      production: Production,
      given: Fields,
      { signInId, expiresAt }: { signInId?: string; expiresAt?: string } = {},
    ): { invite: Invite; invitee?: Account } => {
      if (production.endedAt) throw new Refusal(409, 'This production has ended.', { code: 'ENDED' });
      needNickname(owner, 'before you invite guests');
      const name = asText(given.invitee).slice(0, 254);
      // A phone that is live asks the computer of the same account.
      const invitee = given.ownComputer === true ? owner : name ? findInvitee(owner, name) : undefined;
      const role = given.role === 'manager' ? 'manager' : 'guest';
      const minutes = wholeNumber(given.expiresInMinutes, 'expiresInMinutes', 5, 1440, LASTS_MINUTES);
      // Missing switches are off, except `reserveSeats`, which is on unless it is exactly false.
      // An unknown `webinarRole` becomes undefined, and the invite is then not for a webinar. With
      // an invitee, `maxUses` is 1 whatever was asked.
      const invite = store.put('invites', {
        id: newId(),
        productionId: production.id,
        code: newCode(),
        name: asText(given.name).slice(0, 100),
        requireVarNeloAuth: given.requireVarNeloAuth === true,
        allowBackstageChat: given.allowBackstageChat === true || role === 'manager',
        role,
        autoApprove: given.autoApprove === true,
        reserveSeats: given.reserveSeats !== false,
        webinarRole: WEBINAR_ROLES.find((known) => known === given.webinarRole),
        maxUses: invitee ? 1 : wholeNumber(given.maxUses, 'maxUses', 1, 99, 1),
        createdAt: new Date().toISOString(),
        expiresAt: expiresAt ?? later(minutes * 60 * 1000),
        revokedAt: null,
        signInId,
        invitee: invitee
          ? {
              userId: invitee.id,
              response: 'pending',
              respondBy: later(ANSWER_WITHIN_MS),
              respondedAt: null,
              reason: null,
            }
          : null,
      });
      return { invite, ...(invitee && { invitee }) };
    },
    find: (production: Production, inviteId: string): Invite => {
      const invite = store.find('invites', inviteId);
      // A missing invite and one of another production get the same answer.
      if (invite?.productionId !== production.id) throw new Refusal(404, 'This invite was not found.');
      return invite;
    },
    findByCode: (given: unknown): Invite => {
      const invite = withCode(given);
      if (!invite) throw new Refusal(404, 'This invite does not exist. Check the link or the code.');
      return invite;
    },
    // An unknown code gives false here, where `findByCode` would throw.
    isForWebinar: (code: unknown): boolean => withCode(code)?.webinarRole !== undefined,
    moveEnd: (invite: Invite, expiresAt: string): Invite => change(invite, { expiresAt }),
    /** Guests who are already inside stay. */
    revoke: (invite: Invite): Invite => change(invite, { revokedAt: invite.revokedAt ?? new Date().toISOString() }),
    list: (productionId: string): Invite[] =>
      store.all('invites').filter((invite) => invite.productionId === productionId),

    waitingFor: (signedIn: SignedIn): Invite[] =>
      store.all('invites').filter((invite) => isWaitingFor(signedIn, invite)),
    findWaiting: (signedIn: SignedIn, inviteId: string): Invite => {
      const invite = store.find('invites', inviteId);
      if (!invite || !isWaitingFor(signedIn, invite))
        throw new Refusal(410, 'This invitation is no longer available.', { code: 'INVITATION_GONE' });
      return invite;
    },
    // Counts five minutes from now instead of adding to the time left. The response stays as it
    // is, and `expiresAt` still applies.
    hold: (invite: Invite) => answer(invite, { respondBy: later(HELD_FOR_MS) }),
    // Does not check whether the invite is still waiting, which is what `findWaiting` does.
    // `acceptedBy` and the response are stored in one write.
    accept: (invite: Invite, { signIn }: SignedIn) =>
      answer({ ...invite, acceptedBy: signIn.id }, { response: 'accepted', respondedAt: new Date().toISOString() }),
    // Revoking makes the code read as revoked at once. Declining on one's own computer must not
    // keep the account out of its own invitations.
    decline: (invite: Invite, invitee: Account, ownerId: string) => {
      const now = new Date().toISOString();
      if (ownerId !== invitee.id) settings.keepOut(invitee, ownerId);
      return answer({ ...invite, revokedAt: now }, { response: 'declined', respondedAt: now });
    },

    /** For the host's list. The code and the links are returned only once, when the invite is created. */
    shown: (invite: Invite) => {
      const {
        code: _code,
        autoApprove: _auto,
        reserveSeats: _seats,
        signInId: _signInId,
        acceptedBy: _acceptedBy,
        ...shown
      } = invite;
      // `tellNews` compares this result as text, so an invite that expires or fills up becomes
      // news to the host without a write to the invite.
      return { ...shown, status: statusOf(invite), useCount: countUses(invite) };
    },
    /** A new invite, with its code and links. */
    created: ({ signInId: _signInId, ...invite }: Invite, userAddress: string) => ({
      ...invite,
      status: statusOf(invite),
      useCount: 0,
      universalLink: `${userAddress}/production/join?code=${invite.code}`,
      deepLink: `varnelo-studio://production/join?code=${invite.code}`,
    }),
  };
};
export type Invites = ReturnType<typeof createInvites>;
