import type { ProductionRecord } from '../../../bridge/guests/production';
import type { VarNeloBridge } from '../../../bridge/mainWindow';
import { displayNameOf } from '../account';
import { type AskProduction, asksForNickname, type InviteNeeds, wordsOf } from '../guests';
import { isBroadcasting, isContributing, type RunningAttempt, type Store, type StudioState } from '../runtime';
import type { Joined } from './contribution';
import { SENT_AS } from './joinRefusal';
import { parseInviteCode } from './parseInviteCode';
import { patchSession, resetSession } from './session';

const LONGEST_LABEL = 80;
const ROOM_FULL = 'This room is full. Ask the host to let you in later.';

const refusalOf = (failure: unknown, otherwise: string): string => {
  const words = wordsOf(failure, otherwise);
  return /webinar room is full/i.test(words) ? ROOM_FULL : words;
};

type Given = {
  store: Store<StudioState>;
  ask: AskProduction;
  bridge: Pick<VarNeloBridge, 'webOverlay'>;
  /** Starts a new attempt, and ends the previous one. */
  begin: () => RunningAttempt;
  /** Why Studio cannot join; an empty text if it can. */
  refusal: () => string;
  askForNickname: InviteNeeds['askForNickname'];
  hostOwnWebinar: (webinar: { production: ProductionRecord; inviteCode: string }) => void;
  /** Called when the production has a place for Studio. */
  enter: (joined: Joined, attempt: RunningAttempt) => void;
  addLog: (line: string) => void;
};

/** Finds another production by its invite code, and asks for a place in it. */
export const createJoining = (given: Given) => {
  const { store, ask, bridge, begin, refusal, enter, askForNickname, hostOwnWebinar, addLog } = given;
  const session = () => store.getState().contributorSession;

  /** Opens a page in the system's browser, or in a new tab. A browser may refuse a tab long after the click. */
  const openPage = async (url: string): Promise<boolean> => {
    const openExternal = bridge.webOverlay?.openExternal;
    if (openExternal) return (await openExternal({ url }).catch(() => undefined))?.ok === true;
    const tab = window.open(url);
    if (tab) tab.opener = null;
    return tab !== null;
  };

  const toWebinar = async (given: string, inviteCode: string, attempt: RunningAttempt) => {
    const link = given.trim();
    const isOpened = /^https:\/\//i.test(link) && (await attempt.during(openPage(link)));
    const message = isOpened
      ? 'The webinar opened in your browser.'
      : 'Open the webinar link you were sent in your browser.';
    resetSession(store, { inviteCode, message });
  };

  /** Looks up an invite code. Returns true if Studio can join the production. */
  const resolve = async (given: string, isOwnPhone = false): Promise<boolean> => {
    if (isBroadcasting(store.getState()) || isContributing(store.getState())) return false;
    const attempt = begin();
    let inviteCode = '';
    try {
      inviteCode = parseInviteCode(given);
      resetSession(store, { phase: 'resolving', inviteCode });
      const { production, owner, invite, viewer, supportedSources } = await attempt.during(
        ask('resolveInvite', { inviteCode }),
      );
      // For a closed room, only the invite says that it was a webinar.
      if (viewer.isOwner && (production.webinar?.enabled || invite?.webinarRole)) {
        addLog("[contributor] the host's own webinar link - opening it to run, not to join.");
        hostOwnWebinar({ production, inviteCode });
        return false;
      }
      if (invite?.webinarRole) {
        await toWebinar(given, inviteCode, attempt);
        return false;
      }
      patchSession(store, { phase: 'ready', production, owner: owner ?? null, supportedSources, isOwnPhone });
      addLog(`[contributor] invite resolved for production ${production.id}.`);
      return true;
    } catch (failure) {
      if (attempt.signal.aborted) return false;
      const message = refusalOf(failure, 'The production invite could not be resolved.');
      resetSession(store, { inviteCode, message });
      return false;
    }
  };

  const askForPlace = async (label: string, attempt: RunningAttempt) => {
    const joining = ask('joinContribution', {
      inviteCode: session().inviteCode,
      sourceType: SENT_AS,
      label,
      deviceId: `studio-${crypto.randomUUID()}`,
    });
    // If the operator has cancelled before the answer, withdraw the request.
    joining
      .then(async ({ contribution }) => {
        if (attempt.signal.aborted) await ask('disconnectContribution', { contributionId: contribution.id });
      })
      .catch(() => {});
    return attempt.during(joining);
  };

  /** Joins the production that was found. `given` is the name for the picture. */
  const join = async (given = ''): Promise<void> => {
    if (session().phase !== 'ready') return;
    const message = refusal();
    if (message) return patchSession(store, { message });
    const label = given.trim().slice(0, LONGEST_LABEL) || displayNameOf(store.getState().user) || session().label;
    const attempt = begin();
    patchSession(store, { phase: 'joining', label, message: '' });
    try {
      const { production, contribution, ingest } = await askForPlace(label, attempt);
      patchSession(store, { production, contributionId: contribution.id });
      enter({ contribution, ingest }, attempt);
    } catch (failure) {
      if (attempt.signal.aborted) return;
      const words = refusalOf(failure, 'Studio could not join the production.');
      const isNameless = asksForNickname(words);
      patchSession(store, { phase: 'ready', contributionId: '', message: isNameless ? '' : words });
      if (isNameless) askForNickname({ actionLabel: 'Join now', onReady: () => void join(label) });
    }
  };

  return { resolve, join };
};
