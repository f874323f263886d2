import type { CreatedInvite, InviteRole, WebinarRole } from '../../../bridge/guests/production';
import type { Store } from '../../store';
import { copyTextToClipboard } from '../../ui';
import { inviteToRelay, isAdmitted, isContributor, isInviteSlot, type RelayRecord } from '../remote';
import { isInAnothersShow, type Notices, type StudioState } from '../runtime';
import type { Sound } from '../sound';
import type { GuestList } from './guestList';
import type { InviteLinksStore } from './inviteLinks';
import { keepLinkGroup } from './linkGroup';
import type { OwnProduction } from './ownProduction';
import { type AskProduction, wordsOf } from './productionCalls';
import { isOpenProduction, productionAfter } from './state';

const LASTS_MINUTES = 24 * 60;

type InviteOptions = {
  /** Username or e-mail address. The invitation is then for this person only. */
  invitee?: string;
  name?: string;
  role?: InviteRole;
  requireVarNeloAuth?: boolean;
  allowBackstageChat?: boolean;
  maxUses?: number;
  autoApprove?: boolean;
  /** For the one link of a webinar: the role of everybody who joins by it. */
  webinarRole?: WebinarRole;
  reserveSeats?: boolean;
  /** The guest group that people join by this link. */
  group?: string;
};

/** What invitations need from other areas. */
export type InviteNeeds = {
  setLandingGroup: (inviteId: string, group: string) => void;
  userId: string;
  sound: { guestGroups: Pick<Sound['guestGroups'], 'keepLinkGroup'> };
  /** Asks the operator for a nickname, then calls `onReady`. */
  askForNickname: (request: { actionLabel: string; onReady: () => void; onCancel?: () => void }) => void;
};

type Given = InviteNeeds & {
  store: Store<StudioState>;
  isOffered: boolean;
  ask: AskProduction;
  production: Pick<OwnProduction, 'ensureOpen'>;
  list: GuestList;
  links: InviteLinksStore;
  /** Called when a guest may soon arrive. */
  expectGuest: () => void;
  notices: Pick<Notices, 'showNoticeModal'>;
  addLog: (line: string) => void;
};

/** Whether the service has refused because the host has no nickname yet. */
export const asksForNickname = (message: string): boolean => /choose a nickname/i.test(message);

/** Creates invitations and copies their links. `guestDecisions.ts` revokes them. */
export const createInvites = ({
  store,
  isOffered,
  ask,
  production,
  list,
  links,
  setLandingGroup,
  userId,
  sound,
  askForNickname,
  expectGuest,
  notices,
  addLog,
}: Given) => {
  const slots = (): RelayRecord[] => store.getState().relays.filter(isInviteSlot);

  const create = async (options: InviteOptions): Promise<CreatedInvite> => {
    const invitee = options.invitee?.trim() ?? '';
    const isShared = !invitee && !options.webinarRole;
    await production.ensureOpen();
    const productionId = store.getState().remoteProduction?.id ?? '';
    const isManager = options.role === 'manager';
    expectGuest();
    const answer = await ask('createInvite', {
      productionId,
      expiresInMinutes: LASTS_MINUTES,
      maxUses: invitee ? 1 : Math.max(1, Math.round(Number(options.maxUses)) || 1),
      name: invitee || options.name || `Guest Invite ${slots().length + 1}`,
      requireVarNeloAuth: isManager || options.requireVarNeloAuth === true,
      allowBackstageChat: isManager || options.allowBackstageChat === true,
      role: isManager ? 'manager' : 'guest',
      reserveSeats: options.reserveSeats !== false,
      ...(options.webinarRole && { webinarRole: options.webinarRole }),
      autoApprove: options.autoApprove === true,
      ...(invitee && { invitee }),
    });
    // The production has ended in the meantime, and its links with it.
    if (!isOpenProduction(store.getState(), productionId)) throw new Error();
    const invite = { ...answer.invite, ...(options.webinarRole && { webinarRole: options.webinarRole }) };
    if (options.group) setLandingGroup(invite.id, options.group);
    const slot = inviteToRelay(answer.production, invite, store.getState().relays.filter(isContributor).length);
    const inviteeName = answer.invitee?.name || answer.invitee?.nickname || invitee;
    list.add(invitee ? { ...slot, inviteeName } : slot);
    store.update((state) => ({
      ...state,
      remoteProduction: productionAfter(state, answer.production),
      remoteInvite: isShared ? invite : state.remoteInvite,
    }));
    if (!invitee) links.remember(invite);
    // Never log the link itself: it lets people in, and others may read the log.
    addLog(`[remote] created production invite for ${slot.name}`);
    if (invitee)
      notices.showNoticeModal({
        title: 'Invitation sent',
        text: `${inviteeName} has two minutes to answer it in the VarNelo app or Studio. Once they do, they join your guest list like any other guest.`,
        isDone: true,
      });
    return invite;
  };

  /** Returns the invitation, or `undefined` if a notice has told the operator why there is none. */
  const createRemoteCameraSlot = async (options: InviteOptions = {}): Promise<CreatedInvite | undefined> => {
    if (isInAnothersShow(store.getState())) {
      const text = 'Leave contributor mode before inviting guests.';
      notices.showNoticeModal({ title: 'Owner controls unavailable', text });
      return undefined;
    }
    if (!isOffered) {
      const text = 'Guest invites are only available in VarNelo Studio for desktop.';
      notices.showNoticeModal({ title: 'Desktop guest invites required', text });
      return undefined;
    }
    try {
      return await create(options);
    } catch (failure) {
      const message = wordsOf(failure, 'Unable to create the invite.');
      addLog(`[remote] failed to create production invite: ${message}`);
      if (asksForNickname(message))
        askForNickname({
          actionLabel: options.invitee ? 'Send invite' : 'Create link',
          onReady: () => void createRemoteCameraSlot(options).catch(() => {}),
        });
      else notices.showNoticeModal({ title: 'Guest invite failed', text: message });
      throw new Error(message);
    }
  };

  return {
    createRemoteCameraSlot,
    /** For everybody who joins by this link from now on. Guests who are in keep the group that they have. */
    setLinkGroup: (inviteId: string, group: string): void => {
      const joined = store.getState().relays.filter((relay) => relay.inviteId === inviteId && relay.contributionId);
      for (const relay of joined.filter(isAdmitted)) keepLinkGroup(sound.guestGroups, relay, userId);
      setLandingGroup(inviteId, group);
    },
    copyRelayInvite: async (relayId: string): Promise<void> => {
      const relay = list.find(relayId);
      const link = relay?.inviteUrl || relay?.webUrl || relay?.appLink;
      if (!link)
        throw new Error(
          'This invite was restored without its one-time secret link. Create a new invite to copy a link.',
        );
      await copyTextToClipboard(link);
      addLog(`[remote] copied invite link for ${relay.name || relayId}`);
    },
  };
};
