/*
 * Offers the calls with which a host plans, opens, runs and closes a webinar, and those that its
 * guests make from inside. A host's call is tied to a production of the caller by own, a guest's
 * call to an admitted contribution in an open room by inside. Changes go to the stores in
 * productions, and then tellNews or tellTalk lets connected programs know, so the store has to be
 * written first.
 */
import type { Account } from '../accounts/accounts';
import { asText } from '../http/fields';
import { Refusal } from '../http/refusal';
import type { Call, Routes } from '../http/routes';
import { needNickname } from '../productions/invites';
import type { Production } from '../productions/records';
import { audienceSeesVero, isPlanned, isRoomOpen, withMeeting, withRequest } from '../productions/webinars';
import type { UserServices } from './services';

/** The public link still works when a webinar starts late. */
const LINK_OUTLASTS_MS = 24 * 60 * 60_000;
/**
 * A start at 10:00 with 90 minutes gives 11:30 on the next day. The production needs a scheduled
 * start: without one the sum is NaN, and toISOString throws a RangeError.
 */
const linkEndOf = ({ webinar }: Production): string => {
  const startsAt = Date.parse(webinar?.scheduledFor ?? '');
  return new Date(startsAt + (webinar?.durationMinutes ?? 0) * 60_000 + LINK_OUTLASTS_MS).toISOString();
};

/**
 * The first name that is not empty wins: the given one, such as a guest's label, then the full
 * name, the nickname and at last the e-mail address.
 */
const personOf = ({ id, fullName, nickname, email }: Account, role: 'owner' | 'guest', name?: string) => ({
  userId: id,
  role,
  pictureUrl: '',
  name: name || fullName || nickname || email,
});

/** The calls of a webinar's host, and of the people in it. */
export const webinarRoutes = ({ signIns, productions, mediaAddress, plain }: UserServices): Routes => {
  const { webinars, roomChat, contributions, invites, streams } = productions;
  const own = (call: Call) => {
    const { account, signIn } = signIns.signedIn(call);
    const production = productions.findOwn(account, call.params.productionId ?? '');
    return { account, signIn, production };
  };
  /** Only a Studio with the webinar on its canvas makes these calls. */
  const shown = (call: Call, production: Production) =>
    productions.shownToHost(production, signIns.signedIn(call).signIn.id, { hasStage: true });
  // Invites to the Studio carry no webinarRole and are passed over, as are revoked ones. If none
  // is left, planned answers with a null link.
  const publicInvite = ({ id }: Production) =>
    invites.list(id).find(({ webinarRole, revokedAt }) => webinarRole && !revokedAt);
  const planned = (call: Call, production: Production) => {
    const invite = publicInvite(production);
    const { code, universalLink, deepLink } = invite ? invites.created(invite, call.calledAt) : {};
    return { production: productions.shown(production), link: invite ? { code, universalLink, deepLink } : null };
  };

  /** Finds an admitted guest of an open webinar. */
  const inside = (call: Call) => {
    const { account } = signIns.signedIn(call);
    const contribution = contributions.findOwn(account, call.params.contributionId ?? '');
    const production = productions.find(contribution.productionId);
    // The room is checked before the person, so in a closed room even somebody who was never
    // admitted hears about the room and not NOT_ADMITTED.
    webinars.checkOpen(production);
    // Approval alone is not enough: it can remain on a contribution that has ended, and endReason
    // shuts that one out.
    if (contribution.admissionStatus !== 'approved' || contribution.endReason)
      throw new Refusal(403, 'The host has not let you in yet.', { code: 'NOT_ADMITTED' });
    return { contribution, production, person: personOf(account, 'guest', contribution.label) };
  };

  return {
    'POST productions/webinars': (call) => {
      const { account, signIn } = signIns.signedIn(call);
      // This comes before the plan is stored, so a refusal leaves no webinar behind that has no
      // link.
      needNickname(account, 'before you invite guests');
      const production = webinars.plan(account, call.body);
      invites.create(
        account,
        production,
        { name: 'Webinar', webinarRole: 'attendee', maxUses: 99, reserveSeats: false, allowBackstageChat: true },
        { signInId: signIn.id, expiresAt: linkEndOf(production) },
      );
      return planned(call, production);
    },
    'GET productions/webinars': (call) => {
      const { account } = signIns.signedIn(call);
      return { webinars: webinars.plannedBy(account).map((production) => planned(call, production)) };
    },
    'PATCH productions/:productionId/webinar/schedule': (call) => {
      const production = webinars.changePlan(own(call).production, call.body);
      const invite = publicInvite(production);
      // The existing invite is extended and not replaced, so a link that has been sent out stays
      // good on the new day. The check for a plan also keeps linkEndOf from a missing start.
      if (invite && isPlanned(production)) invites.moveEnd(invite, linkEndOf(production));
      return planned(call, production);
    },

    'PATCH productions/:productionId/webinar': async (call) => {
      const { production: before, signIn } = own(call);
      // Going back to rehearsal empties the room just as closing does.
      const closes = call.body.state === 'closed' || call.body.state === 'rehearsal';
      // One that only looks in on a webinar closes nothing when it goes back.
      if (closes && !productions.mayClose(before, signIn.id)) return { production: shown(call, before) };
      // These checks belong to the step from shut to open. A request that repeats 'open' for an
      // open room skips them. The result of signedInAsOwner is not needed, only its refusal, and a
      // planned webinar may open beside a production that is live elsewhere.
      if (call.body.state === 'open' && !isRoomOpen(before)) {
        signIns.signedInAsOwner(call);
        if (!isPlanned(before)) productions.checkNotLiveElsewhere(before, signIn.id);
      }
      // The new state is stored before the room is emptied. In the other order, guests could come
      // in again while emptyRoom is awaited.
      const production = webinars.configure(before, call.body, signIn.id);
      if (closes) await productions.emptyRoom(production, 'production-ended');
      // Under this option 'closed' ends the webinar for good and returns here; 'rehearsal' goes on
      // below.
      if (call.body.state === 'closed' && plain.has('fresh'))
        return { production: shown(call, productions.endWebinar(production)) };
      // Runs after configure so that it works with the new settings: when the waiting room has
      // just been switched off, those already waiting are let in.
      contributions.admitAll(production);
      // The request itself has to carry the setting. Going by the stored one would put a guest
      // whom the host has sent back on stage again at the next change of any other setting.
      if (call.body.everyoneOnStage === true)
        for (const one of contributions.present(production.id))
          contributions.change(one, { webinar: withMeeting(one.webinar, production) });
      productions.tellNews(production);
      return { production: shown(call, production) };
    },
    'PATCH productions/:productionId/contributions/:contributionId/webinar': (call) => {
      const { production } = own(call);
      const contribution = contributions.findPresent(production, call.params.contributionId ?? '');
      const changed = contributions.decide(contribution, call.body);
      // The decision is stored first, and the streams then get the changed record, so that they
      // follow the new one.
      streams.applyControls(changed);
      productions.tellNews(production);
      return { production: shown(call, production), contribution: productions.shownGuest(changed, mediaAddress) };
    },
    'POST productions/:productionId/webinar/lower-hands': (call) => {
      const { production } = own(call);
      // The matches are collected before any hand is lowered, so the number in the answer is the
      // number of hands that were up.
      const raised = contributions.of(production.id).filter(({ webinar }) => webinar?.handRaisedAt);
      for (const one of raised) contributions.decide(one, { lowerHand: true });
      productions.tellNews(production);
      return { lowered: raised.length };
    },
    /** The host reports whether the picture is sent. This service does not use it. */
    'POST productions/:productionId/webinar/picture-sent': (call) => void own(call),
    'POST productions/:productionId/webinar/talking': (call) => {
      const { production } = own(call);
      roomChat.setTalking(production.id, asText(call.body.name));
      productions.tellNews(production);
    },

    'GET productions/:productionId/webinar/chat': (call) => ({
      messages: roomChat.messages(own(call).production.id),
    }),
    'POST productions/:productionId/webinar/chat': (call) => {
      const { account, production } = own(call);
      const message = roomChat.write(production.id, personOf(account, 'owner'), call.body.body);
      // The kind goes along, so listeners learn which list to fetch again; on a socket it arrives
      // in the event 'changed'.
      productions.tellTalk(production, 'chat');
      return { message };
    },
    'POST productions/:productionId/webinar/chat/:messageId/reactions': (call) => {
      const { production } = own(call);
      // The host reacts under the fixed name 'host', and sending the same reaction again takes it
      // back.
      const message = roomChat.reactTo(production.id, call.params.messageId ?? '', asText(call.body.reaction), 'host');
      productions.tellTalk(production, 'chat');
      return { message };
    },
    'GET productions/:productionId/webinar/questions': (call) => ({
      questions: roomChat.questions(own(call).production.id),
    }),
    'PATCH productions/:productionId/webinar/questions/:questionId': (call) => {
      const { production } = own(call);
      const question = roomChat.setStatus(production.id, call.params.questionId ?? '', call.body.status);
      productions.tellTalk(production, 'questions');
      return { question };
    },
    'GET productions/:productionId/webinar/reactions': (call) => roomChat.reactions(own(call).production.id),

    'PATCH productions/contributions/:contributionId/webinar': (call) => {
      const { contribution, production } = inside(call);
      // A guest's wishes, such as a raised hand, pass through withRequest and not through decide,
      // which is for the host's decisions.
      const changed = contributions.change(contribution, { webinar: withRequest(contribution.webinar, call.body) });
      productions.tellNews(production);
      return { contribution: contributions.shown(changed) };
    },
    /** Ninety-nine people read each message, so they name the last one that they have. */
    'GET productions/contributions/:contributionId/webinar/chat': (call) => {
      const { production } = inside(call);
      const known = (name: string) => call.query.get(name) ?? '';
      // The setting is looked up at each read, so switching it off hides older comments as well.
      const comments = audienceSeesVero(production)
        ? productions.veroComments.messages(production.id, known('afterComment'))
        : [];
      // Messages and comments come from separate stores, so each has its own last-known id. The
      // comments follow all the messages and are not sorted in by time.
      return { messages: [...roomChat.messages(production.id, known('after')), ...comments] };
    },
    'POST productions/contributions/:contributionId/webinar/chat': (call) => {
      const { production, person } = inside(call);
      const message = roomChat.write(production.id, person, call.body.body);
      productions.tellTalk(production, 'chat');
      return { message };
    },
    'POST productions/contributions/:contributionId/webinar/questions': (call) => {
      const { production, person } = inside(call);
      const question = roomChat.ask(production.id, person, call.body.body);
      productions.tellTalk(production, 'questions');
      return { question };
    },
    'POST productions/contributions/:contributionId/webinar/reactions': (call) => {
      const { production } = inside(call);
      roomChat.react(production.id, call.body.reaction);
      productions.tellTalk(production, 'reactions');
    },
  };
};
