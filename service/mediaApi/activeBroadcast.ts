/*
 * Lets a signed-in account look up its live broadcast, change the destinations of a running one,
 * and end it. The handlers take the account from the call and share the state in `broadcasts`, so
 * a change made by one is seen by the next.
 */
import { asText } from '../http/fields';
import { Refusal } from '../http/refusal';
import type { Routes } from '../http/routes';
import { type Broadcast, ENDED_BY_OWNER, FAILED } from './broadcasts';
import { readDestinations, shownDestination } from './destinations';
import type { MediaServices } from './services';

/**
 * A missing broadcast passes, and the caller decides what that means: a 404 when syncing,
 * `alreadyEnded` when ending.
 */
const checkOwner = (broadcast: Broadcast | undefined, accountId: string): void => {
  if (broadcast && broadcast.accountId !== accountId) throw new Refusal(403, 'This is not your broadcast.');
};

export const activeBroadcastRoutes = ({
  signIns,
  connectedAccounts,
  broadcasts,
  encoderInputs,
}: MediaServices): Routes => ({
  'GET rtmp/active-live': (call) => {
    const live = broadcasts.findLive(signIns.signedIn(call).account.id);
    if (!live) return { isVero: false, streamId: '' };
    return {
      isVero: true,
      streamId: live.id,
      title: live.title,
      startedAt: live.startedAt,
      broadcastSource: live.source,
      destinations: live.destinations.map(shownDestination),
      whepPreviewUrl: `${call.calledAt}/webrtc/whep/${live.id}`,
      authorization: { scheme: 'Bearer', token: live.viewToken },
      iceServers: [],
    };
  },

  'POST rtmp/sync-destinations': (call) => {
    const { account } = signIns.signedIn(call);
    const broadcast = broadcasts.findRunning(asText(call.body.streamId));
    checkOwner(broadcast, account.id);
    if (!broadcast) throw new Refusal(404, 'This broadcast has ended.', { code: 'STREAM_NOT_FOUND' });
    const destinations = readDestinations(call.body.selectedDestinations, account.id, connectedAccounts);
    return { destinations: broadcasts.setDestinations(broadcast, destinations).destinations.map(shownDestination) };
  },

  'POST rtmp/end-stream': async (call) => {
    const { account, signIn } = signIns.signedIn(call);
    const streamId = asText(call.body.streamId);
    if (!streamId) throw new Refusal(400, 'streamId is required.');
    // Encoder inputs are asked first; if one is ended here, `broadcasts` is not consulted.
    if (encoderInputs.end(streamId, account.id)) return { streamId, ended: true, alreadyEnded: false };
    // `find` returns ended broadcasts too, so `endShow` below cannot mark the show of another
    // account.
    checkOwner(broadcasts.find(streamId), account.id);
    const running = broadcasts.findRunning(streamId);
    const hasFailed = call.body.hasFailed === true;
    // A broadcast that broke off is no longer running, but its owner can still end the show, which
    // makes a recovery from another sign-in fail. With `hasFailed` the show stays open to
    // recovery.
    if (running) await broadcasts.end(running, hasFailed ? FAILED : ENDED_BY_OWNER);
    else if (!hasFailed) broadcasts.endShow(streamId);
    if (running && running.signInId !== signIn.id) signIns.endWithShow(running.signInId);
    return { streamId, ended: true, alreadyEnded: running === undefined };
  },
});
