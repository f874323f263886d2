/*
 * Keeps one listener in an audience: signs in, joins by the invite, and repeats a heartbeat until
 * they leave or are refused with status 403. The heartbeat that first finds them approved opens
 * the connection to the show, not the join. Leaving only clears `isPresent`; the loop sees that
 * and closes the connection itself.
 */
import { setTimeout as sleep } from 'node:timers/promises';
import type { Accounts } from '../accounts/accounts';
import type { SignIns } from '../accounts/signIns';
import { asFields, asText, type Fields } from '../http/fields';
import { signInGuest } from './account';
import { createApi, RefusedCall } from './api';
import { type Connection, receiveFrom } from './connections';
import { readInviteLink } from './inviteLink';

const HEARTBEAT_EVERY_MS = 4000;
/**
 * What arrives is dropped.
 */
const UNHEARD = { onPacket: () => {}, onPictureLost: () => {}, onReport: () => {} };

type Given = {
  accounts: Accounts;
  signIns: SignIns;
  link: string;
  userAddress: string;
  name: string;
};

/** Joins the audience of a webinar: without camera and microphone, and hearing the show once let in. */
export const joinAsListener = async ({ accounts, signIns, link, userAddress, name }: Given) => {
  const { address, code } = readInviteLink(link, userAddress);
  const api = createApi(address, await signInGuest(accounts, signIns, name), () => {});
  const asked = {
    inviteCode: code,
    sourceType: 'camera',
    label: name,
    deviceId: `listener-${name}`,
    client: 'terminal',
  };
  const joined = await api('POST', 'productions/contributions/join', asked);
  const own = `productions/contributions/${asText(asFields(joined.contribution).id)}`;
  const ingest = asFields(joined.ingest);
  const picture = asFields(asFields(ingest.returnFeed).picture);
  const show = { url: asText(picture.whepUrl), token: asText(asFields(ingest.authorization).token) };
  let connection: Connection | undefined;
  let isPresent = true;

  const beat = async () => {
    const { contribution } = await api('POST', `${own}/heartbeat`, { status: 'muted', videoMuted: true });
    const { admissionStatus }: Fields = asFields(contribution);
    // Opened once. If opening fails, `connection` stays undefined and the next heartbeat tries
    // again.
    if (admissionStatus === 'approved') connection ??= await receiveFrom(show, UNHEARD, ['sound']);
  };
  const stay = async () => {
    while (isPresent) {
      // They were removed, or the webinar is over. Any other error may pass.
      await beat().catch((error) => {
        if (error instanceof RefusedCall && error.status === 403) isPresent = false;
      });
      // Also runs after the last heartbeat, so `stays` may resolve up to four seconds after they
      // have left.
      await sleep(HEARTBEAT_EVERY_MS);
    }
    connection?.breakOff();
  };

  return {
    /** Resolves when they have left or were removed. */
    stays: stay(),
    leave: async (): Promise<void> => {
      // Set before the request, so that the loop stops even if the service cannot be reached.
      isPresent = false;
      await api('POST', `${own}/disconnect`).catch(() => {});
    },
  };
};
