/*
 * Turns the body of a call into the request for a new broadcast, for browser and encoder sources
 * alike. A title that is too long is cut, while destinations that cannot be used make the whole
 * call fail.
 */
import { asList, asText } from '../http/fields';
import { Refusal } from '../http/refusal';
import type { Call } from '../http/routes';
import type { ConnectedAccounts } from '../platforms/connectedAccounts';
import type { NewBroadcast } from './broadcasts';
import { readDestinations } from './destinations';
import { readQuality } from './quality';

const LONGEST_TITLE = 100;

export const readNewBroadcast = (
  { body, calledAt }: Call,
  accountId: string,
  connectedAccounts: ConnectedAccounts,
): NewBroadcast => {
  // readDestinations accepts an empty list, so a broadcast without destinations has to be refused
  // here.
  if (asList(body.selectedDestinations).length === 0)
    throw new Refusal(400, 'Please select at least one destination to start streaming.');
  return {
    title: asText(body.title).slice(0, LONGEST_TITLE),
    source: asText(body.broadcastSource),
    calledAt,
    isRecovery: body.isRecovery === true,
    destinations: readDestinations(body.selectedDestinations, accountId, connectedAccounts),
    video: readQuality(body).video,
  };
};
