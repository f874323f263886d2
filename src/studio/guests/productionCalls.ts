/*
 * Passes requests about productions to the host process and turns an unsuccessful outcome into a
 * thrown error. createProductionCalls is given the host, a source for the token and a handler for
 * a refused token; the function it returns takes the name of a call with its request, and resolves
 * only to an answer whose ok is true. Callers therefore need no check of the answer, but must
 * catch. wordsOf later makes text for the screen out of whatever was caught.
 */
import type { Failure } from '../../../bridge/declaration';
import type { VarNeloBridge } from '../../../bridge/mainWindow';
import type { RelayRecord } from '../remote';

type Production = Required<NonNullable<VarNeloBridge['production']>>;

/** The texts for failures without a reason from the host process or the service. */
const REFUSED = {
  create: 'Unable to create the production workspace.',
  end: 'The production server did not confirm termination.',
  createInvite: 'Unable to create the invite.',
  listInvites: 'The invites could not be loaded.',
  revokeInvite: 'The production server did not confirm the invite revocation.',
  listContributions: 'The list of guests could not be loaded.',
  setContributionAdmission: 'The production server did not confirm the admission change.',
  setContributionControls: 'The production server did not confirm the audio control.',
  setContributionTally: 'Unable to tell the guest where they are seen.',
  revokeContribution: 'The production server did not confirm that the guest was removed.',
  listBackstageMessages: 'Unable to load backstage messages.',
  sendBackstageMessage: 'Unable to send the backstage message.',
  configureWebinar: 'Unable to update the webinar.',
  setParticipantWebinar: 'Unable to update this person in the webinar.',
  lowerWebinarHands: 'Unable to lower the hands.',
  listWebinarChat: 'Unable to load the room chat.',
  sendWebinarChat: 'The message was not sent. Try again.',
  reactToWebinarMessage: 'Unable to react to the message.',
  listWebinarQuestions: 'Unable to load the questions.',
  setWebinarQuestionStatus: 'Unable to update the question.',
  listWebinarReactions: 'Unable to load the reactions.',
  setWebinarTalking: 'Unable to say who is talking.',
  scheduleWebinar: 'The webinar could not be scheduled. Try again.',
  listScheduledWebinars: 'Unable to load the upcoming webinars.',
  resolveInvite: 'The production invite could not be resolved.',
  joinContribution: 'Studio could not join the production.',
  heartbeatContribution: 'production API unavailable',
  disconnectContribution: 'production API unavailable',
} satisfies Partial<Record<keyof Production, string>>;
/**
 * Only a method with a text in REFUSED can be asked for, so a new bridge method needs an entry
 * there first.
 */
type Name = keyof typeof REFUSED;

/**
 * The token is left out because the sending function adds it to each request itself.
 */
type Request<Asked extends Name> = Omit<Parameters<Production[Asked]>[0], 'token'>;
type Answer<Asked extends Name> = Extract<Awaited<ReturnType<Production[Asked]>>, { ok: true }>;

const NOT_FOUND = 404;
/** The service, or the host process in its place, has refused a request. */
export class RefusedCall extends Error {
  constructor(
    message: string,
    readonly status?: number,
  ) {
    super(message);
  }
}
/** The service does not know the production, guest or input in question, or no longer does. */
export class UnknownToService extends RefusedCall {}

type Given = {
  host: VarNeloBridge['production'];
  token: () => string;
  onTokenRefused: () => void;
};

/**
 * Sends requests about productions. Throws an error with a text for the operator unless the service reports success.
 */
export const createProductionCalls =
  ({ host, token, onTokenRefused }: Given) =>
  async <Asked extends Name>(name: Asked, request: Request<Asked>): Promise<Answer<Asked>> => {
    // TypeScript cannot tie a method looked up by a generic name to its own request and answer,
    // hence the cast. The method is called detached from host, so it must not rely on `this`.
    const call = host?.[name] as ((request: object) => Promise<Answer<Asked> | { ok: false }>) | undefined;
    // The token is read anew for each call. Without a host or method, answer is undefined and
    // takes the same path as a refusal; a rejected promise passes through unchanged and is not a
    // RefusedCall.
    const answer = await call?.({ token: token(), ...request });
    if (answer?.ok) return answer;
    const { authInvalid, message, status } = (answer ?? {}) as Partial<Failure>;
    if (authInvalid) onTokenRefused();
    // An empty message also falls back to the table, which `??` would not do.
    const words = message || REFUSED[name];
    // Status 404 gives UnknownToService, which still passes a check for RefusedCall; 500 or no
    // status gives a plain RefusedCall.
    const Refusal = status === NOT_FOUND ? UnknownToService : RefusedCall;
    throw new Refusal(words, status);
  };
export type AskProduction = ReturnType<typeof createProductionCalls>;

/** The ids by which the service knows a guest. Throws for anything but a guest. */
export const contributionOf = (
  relay: RelayRecord | undefined,
  refusal = 'This guest is not linked to a production contribution.',
) => {
  if (!relay?.productionId || !relay.contributionId) throw new Error(refusal);
  return { productionId: relay.productionId, contributionId: relay.contributionId };
};

/**
 * Anything thrown that is not an Error, or an Error with an empty message, gives the fallback.
 */
export const wordsOf = (failure: unknown, fallback: string): string =>
  (failure instanceof Error && failure.message) || fallback;
