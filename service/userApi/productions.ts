import type { Call, Routes } from '../http/routes';
import type { HostSign } from '../productions/hosts';
import type { Contribution, Production } from '../productions/records';
import { audienceSeesVero, isRoomOpen } from '../productions/webinars';
import type { UserServices } from './services';

/** The calls of a production's host. */
export const productionRoutes = ({ signIns, productions, rooms, mediaAddress }: UserServices): Routes => {
  const { invites, contributions, backstage, streams } = productions;
  /** Only the call for the list of guests says what the Studio does. */
  const signOf = ({ query }: Call): HostSign | undefined =>
    query.has('system')
      ? { hasStage: query.get('system') === 'varbinar', isRecording: query.get('recording') === 'true' }
      : undefined;
  const shownProduction = (call: Call, production: Production) => ({
    production: productions.shownToHost(production, signIns.signedIn(call).signIn.id, signOf(call)),
  });
  const shownContribution = (contribution: Contribution) => productions.shownGuest(contribution, mediaAddress);
  const own = (call: Call) => {
    const { account, signIn } = signIns.signedIn(call);
    return { account, signInId: signIn.id, production: productions.findOwn(account, call.params.productionId ?? '') };
  };
  /** Applies a decision about one guest, and tells everybody whom it concerns. */
  const decide =
    (decision: (production: Production, id: string, call: Call) => Contribution | Promise<Contribution>) =>
    async (call: Call) => {
      const { production } = own(call);
      const contribution = await decision(production, call.params.contributionId ?? '', call);
      productions.tellNews(production);
      return { ...shownProduction(call, production), contribution: shownContribution(contribution) };
    };
  const enforced = { enforcement: { state: 'complete' } };

  return {
    'POST productions': (call) => {
      return shownProduction(call, productions.open(signIns.signedIn(call), call.body));
    },
    'POST productions/:productionId/end': async (call) => {
      const { production: asked, signInId } = own(call);
      const { production, terminated } = await productions.endFor(asked, signInId);
      productions.tellNews(productions.find(asked.id));
      return { ...shownProduction(call, production), terminatedContributions: terminated, ...enforced };
    },

    'GET productions/:productionId/invites': (call) => {
      const { production } = own(call);
      return { ...shownProduction(call, production), invites: invites.list(production.id).map(invites.shown) };
    },
    'POST productions/:productionId/invites': (call) => {
      const { production } = own(call);
      const { account, signIn } = signIns.signedInAsOwner(call);
      const { invite, invitee } = invites.create(account, production, call.body, { signInId: signIn.id });
      productions.tellNews(production);
      if (invitee) rooms.tellAccount(invitee.id, 'changed', { kind: 'invitations' });
      return {
        ...shownProduction(call, production),
        invite: invites.created(invite, call.calledAt),
        ...(invitee && { invitee: { id: invitee.id, nickname: invitee.nickname, name: invitee.fullName } }),
      };
    },
    'PATCH productions/:productionId/invites/:inviteId/revoke': (call) => {
      const { production } = own(call);
      const invite = invites.revoke(invites.find(production, call.params.inviteId ?? ''));
      productions.tellNews(production);
      if (invite.invitee) rooms.tellAccount(invite.invitee.userId, 'changed', { kind: 'invitations' });
      return { ...shownProduction(call, production), invite: invites.shown(invite) };
    },

    'GET productions/:productionId/contributions': (call) => {
      const { production } = own(call);
      return {
        ...shownProduction(call, production),
        contributions: contributions.listed(production).map(shownContribution),
        ...(isRoomOpen(production) && { picturePublish: streams.forAudience(production.id, mediaAddress) }),
      };
    },
    'PATCH productions/:productionId/contributions/:contributionId/admission': decide((production, id, call) =>
      contributions.admit(production, id, call.body, signIns.signedIn(call).signIn.id),
    ),
    'PATCH productions/:productionId/contributions/:contributionId/tally': decide((production, id, { body }) =>
      contributions.setTally(production, id, body),
    ),
    'PATCH productions/:productionId/contributions/:contributionId/controls': async (call) => ({
      ...(await decide((production, id, { body }) => contributions.setControls(production, id, body))(call)),
      ...enforced,
    }),
    'POST productions/:productionId/contributions/:contributionId/revoke': decide(contributions.revoke),

    'POST productions/:productionId/vero-comments': (call) => {
      const { production } = own(call);
      const stored = productions.veroComments.add(production.id, call.body.comments);
      if (stored > 0 && audienceSeesVero(production)) productions.tellGuests(production, 'chat');
      return { stored };
    },
    'POST productions/:productionId/host-mic': (call) => {
      productions.tellNews(productions.setHostMic(own(call).production, call.body.micMuted === true));
    },

    'GET productions/:productionId/backstage/messages': (call) => {
      const { production } = own(call);
      return { ...shownProduction(call, production), ...backstage.list(production.id, call.query) };
    },
    'POST productions/:productionId/backstage/messages': (call) => {
      const { account, production } = own(call);
      const message = backstage.send(production.id, account, call.body.body);
      productions.tellMessage(production);
      return { ...shownProduction(call, production), message };
    },
  };
};
