/*
 * Answers a guest from the first look at an invite until leaving. A link leads to the join page,
 * then to resolve, which describes the invite, and to join, which returns a contribution;
 * heartbeat, disconnect and backstage calls name that contribution by its id. People invited by
 * name instead list their waiting invitations and hold, accept or decline them. Handlers find the
 * caller's own record first, change it through the stores of productions, and then tell the
 * production's news, so that the news follows the change.
 */
import type { Account } from '../accounts/accounts';
import { BROWSER_STUDIO } from '../http/origins';
import { escaped, page } from '../http/page';
import type { Call, Routes } from '../http/routes';
import type { Contribution, Production } from '../productions/records';
import { beginningOf } from '../productions/webinars';
import type { UserServices } from './services';

/**
 * Uses || so that an empty full name also gives way to the nickname: "" and "Ada" give "Ada". An
 * account that is not found gives an empty name.
 */
const nameOf = (account: Account | undefined): string => account?.fullName || account?.nickname || '';

/** The calls of a production's guests, and of people who are invited by name. */
export const contributionRoutes = ({
  signIns,
  accounts,
  inviteSettings,
  productions,
  mediaAddress,
}: UserServices): Routes => {
  const { invites, contributions, backstage, streams, webinars } = productions;
  const ownerOf = ({ accountId }: Production) => ({ id: accountId, name: nameOf(accounts.find(accountId)) });
  // The contribution is looked up for the signed-in account, and the production is taken from it,
  // so a request cannot name a production that does not belong to the contribution.
  const own = (call: Call) => {
    const { account } = signIns.signedIn(call);
    const contribution = contributions.findOwn(account, call.params.contributionId ?? '');
    return { account, contribution, production: productions.find(contribution.productionId) };
  };
  const shown = (production: Production, contribution: Contribution) => ({
    production: productions.shown(production),
    contribution: contributions.shown(contribution),
  });
  /**
   * The guest has continued on another computer. The first one is told that it has lost the place, and ends nothing.
   */
  const isTakenOver = (call: Call, { signInId }: Contribution): boolean =>
    signInId !== undefined && signInId !== signIns.signedIn(call).signIn.id;
  // Laid over the answer to the computer that lost the place. The stored contribution stays as it
  // is, since the other computer is using it.
  const lost = { status: 'disconnected', endedReason: 'away' };
  // Like own, but for an invitation that still waits for this sign-in. The production follows from
  // the invite.
  const invited = (call: Call) => {
    const signedIn = signIns.signedIn(call);
    const invite = invites.findWaiting(signedIn, call.params.inviteId ?? '');
    return { signedIn, account: signedIn.account, invite, production: productions.find(invite.productionId) };
  };

  return {
    /** The page that a browser shows for an invite link. */
    'GET production/join': ({ query }) => {
      // The code becomes part of an address, so it is encoded: "a&b" turns into "a%26b" and stays
      // one parameter.
      const code = encodeURIComponent(query.get('code') ?? '');
      if (invites.isForWebinar(code))
        return page(
          'You are invited to a webinar',
          `<p>${beginningOf(productions.find(invites.findByCode(code).productionId))} Join from the terminal: <code>npm run service -- guest</code>, followed by the address of this page and your name.</p>`,
        );
      return page(
        'You are invited to a broadcast',
        `<p>Guests join from VarNelo Studio: <a href="varnelo-studio://production/join?code=${escaped(code)}">open the invite there</a>. If nothing opens, start VarNelo Studio, press “Join production” (the arrow beside your name) and paste the address of this page.</p>
<p>While <code>npm run browser</code> is running, you can also <a href="${BROWSER_STUDIO}/?join=${escaped(code)}">join in this browser</a>.</p>
<p>To add a test guest, run this in a terminal: <code>npm run service -- guest</code>, followed by the address of this page.</p>`,
      );
    },

    'POST productions/invites/resolve': (call) => {
      const { account, signIn } = signIns.signedIn(call);
      const invite = invites.findByCode(call.body.inviteCode);
      // The same invite check needs a device, but resolve reads only the code from the body, so
      // the device id is empty.
      const production = contributions.checkInvite(invite, account, { deviceId: '', signInId: signIn.id });
      // Picks the fields that a person may see before joining. The rest of the invite, such as its
      // id, is not sent.
      const { name, role, webinarRole, requireVarNeloAuth, allowBackstageChat, expiresAt } = invite;
      return {
        production: productions.shown(production),
        owner: ownerOf(production),
        invite: { name, role, webinarRole, requireVarNeloAuth, allowBackstageChat, expiresAt },
        viewer: { isOwner: production.accountId === account.id },
        supportedSources: ['camera', 'screen'],
      };
    },
    'POST productions/contributions/join': (call) => {
      // Joining asks for signedInAsOwner, while the other calls here use signedIn.
      const signedIn = signIns.signedInAsOwner(call);
      // An invite with a webinar role must also pass the check of the room, which is told whether
      // the invite has expired. This happens before the join, so a refusal creates no
      // contribution.
      const invite = invites.findByCode(call.body.inviteCode);
      if (invite.webinarRole)
        webinars.checkOpen(productions.find(invite.productionId), invites.statusOf(invite) === 'expired');
      const contribution = contributions.join(invite, signedIn, call.body);
      const production = productions.find(contribution.productionId);
      productions.tellNews(production);
      return { ...shown(production, contribution), ingest: streams.forGuest(contribution, mediaAddress) };
    },
    'POST productions/contributions/:contributionId/heartbeat': (call) => {
      const { production, contribution } = own(call);
      // Built before the heartbeat is recorded. A computer that has lost its place gets this with
      // the lost status, and its heartbeat is dropped, so it cannot alter the place that the other
      // computer now holds.
      const told = shown(production, contribution);
      if (isTakenOver(call, contribution)) return { ...told, contribution: { ...told.contribution, ...lost } };
      const seen = contributions.heartbeat(contribution, call.body);
      productions.tellNewsOf(production, seen);
      return shown(production, seen);
    },
    'POST productions/contributions/:contributionId/disconnect': async (call) => {
      const { production, contribution } = own(call);
      // Without this, closing the first computer would end the place of the second. The caller
      // gets the contribution unchanged.
      if (isTakenOver(call, contribution)) return shown(production, contribution);
      // Waits until the guest has left, so that the news and the answer show the ended state.
      const left = await contributions.leave(contribution);
      productions.tellNews(production);
      return shown(production, left);
    },

    'GET productions/contributions/:contributionId/backstage/messages': (call) => {
      const { production, contribution } = own(call);
      // Must come before the messages are read, so that a guest who fails the check gets none.
      backstage.checkGuest(contribution);
      return { production: productions.shown(production), ...backstage.list(production.id, call.query, contribution) };
    },
    'POST productions/contributions/:contributionId/backstage/messages': (call) => {
      const { account, production, contribution } = own(call);
      backstage.checkGuest(contribution);
      const message = backstage.send(production.id, account, call.body.body, contribution);
      productions.tellMessage(production);
      return { production: productions.shown(production), message };
    },

    'GET productions/invitations/pending': (call) => {
      const signedIn = signIns.signedIn(call);
      const { account } = signedIn;
      // Decides whether the account also sees invitations to its own productions.
      const isComputer = call.query.get('client') === 'studio_desktop';
      // ownVero and autoJoin are set only if the caller owns the production; otherwise the spread
      // of false adds nothing.
      const invitations = invites.waitingFor(signedIn).map(({ id, productionId, invitee }) => {
        const production = productions.find(productionId);
        const { title, accountId } = production;
        return {
          id,
          production: { id: productionId, title },
          owner: ownerOf(production),
          respondBy: invitee?.respondBy,
          ...(accountId === account.id && { ownVero: true, autoJoin: inviteSettings.joinsOwnPhone(account) }),
        };
      });
      // With one invitation from somebody else and one to an own production, studio_desktop gets
      // both and another client only the first.
      return { invitations: invitations.filter(({ ownVero }) => isComputer || !ownVero) };
    },
    'POST productions/invitations/:inviteId/hold': (call) => {
      invites.hold(invited(call).invite);
    },
    'POST productions/invitations/:inviteId/accept': (call) => {
      const { signedIn, invite, production } = invited(call);
      // Accepting returns a code, the form in which the join call takes an invite.
      const { code } = invites.accept(invite, signedIn);
      productions.tellNews(production);
      return { invite: { code }, production: productions.shown(production) };
    },
    'POST productions/invitations/:inviteId/decline': (call) => {
      const { account, invite, production } = invited(call);
      // The owner's id goes along, so the invite store learns whose invitation this account
      // declined.
      invites.decline(invite, account, production.accountId);
      productions.tellNews(production);
    },
  };
};
