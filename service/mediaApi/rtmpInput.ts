/*
 * Lets encoders send by RTMP, either into a Studio's input or straight to an audience; a call to
 * create without destinations opens the input, one with destinations a broadcast. An input can be
 * activated later: a broadcast then follows its entrance, and the input remembers the broadcast's
 * id, so that the next activation changes or ends the same one. Routes that act on an existing
 * input find it through findOwn, which ties it to the caller's account, while the FLV preview goes
 * by the view token.
 */
import { asList, asText } from '../http/fields';
import { Refusal } from '../http/refusal';
import { type Call, Reply, type Routes } from '../http/routes';
import { ENDED_BY_OWNER } from './broadcasts';
import { shownDestination } from './destinations';
import type { EncoderInput } from './encoderInputs';
import { readNewBroadcast } from './newBroadcast';
import type { MediaServices } from './services';

export const rtmpInputRoutes = (services: MediaServices): Routes => {
  const { signIns, connectedAccounts, broadcasts, encoderInputs, encoderBroadcasts, rtmpPort, rtmpHost, plain } =
    services;
  const serverAt = ({ calledAt }: Call) => `rtmp://${rtmpHost ?? new URL(calledAt).hostname}:${rtmpPort}/live/`;
  const describe = (call: Call, { id, streamKey, keyVersion, viewToken, entrance }: EncoderInput) => ({
    streamId: id,
    ingestServerUrl: serverAt(call),
    streamKey,
    keyVersion,
    previewUrl: `${call.calledAt}/rtmp/flv/${id}`,
    previewAuthorization: { scheme: 'Bearer', token: viewToken },
    inputReady: entrance.state() === 'receiving',
    inputStatus: entrance.state(),
  });
  const findOwn = (call: Call): EncoderInput => {
    const { account } = signIns.signedIn(call);
    const input = encoderInputs.find(asText(call.body.streamId));
    // A missing input and one of another account get the same answer, so a caller cannot tell that
    // the id exists.
    if (input?.accountId !== account.id) throw new Refusal(404, 'This input has ended.', { code: 'STREAM_NOT_FOUND' });
    return input;
  };

  return {
    'POST rtmp/create-rtmp-server': async (call) => {
      const signedIn = signIns.signedIn(call);
      // Without destinations, it is an input for the Studio.
      if (asList(call.body.selectedDestinations).length === 0) return describe(call, encoderInputs.open(signedIn));
      const given = readNewBroadcast(call, signedIn.account.id, connectedAccounts);
      const { id, viewToken, publishToken } = await encoderBroadcasts.open(signedIn, given);
      // The publish token doubles as the stream key, by which encoderBroadcasts finds the
      // entrance.
      return { streamId: id, shortUserToken: viewToken, outputUrl: `${serverAt(call)}${publishToken}` };
    },
    'POST rtmp/activate-third-party': async (call) => {
      const input = findOwn(call);
      // The remembered broadcast may have ended since, which counts as none.
      const running = broadcasts.findRunning(input.broadcastId ?? '');
      const signedIn = signIns.signedIn(call);
      if (asList(call.body.selectedDestinations).length === 0) {
        if (running) await broadcasts.end(running, ENDED_BY_OWNER);
        return { ...describe(call, input), activated: true, destinations: [] };
      }
      // Read before anything changes, so a refused destination leaves a running broadcast as it
      // was.
      const given = readNewBroadcast(call, signedIn.account.id, connectedAccounts);
      // A running broadcast keeps its id and only changes its destinations. A second one on the
      // same entrance would send the stream twice.
      const broadcast = running
        ? broadcasts.setDestinations(running, given.destinations)
        : await encoderBroadcasts.openFrom(input.entrance, signedIn, given);
      encoderInputs.setBroadcast(input, broadcast.id);
      return {
        ...describe(call, input),
        activated: true,
        destinations: broadcast.destinations.map(shownDestination),
      };
    },
    'POST rtmp/third-party-status': (call) => describe(call, findOwn(call)),
    'POST rtmp/regenerate-stream-key': (call) => describe(call, encoderInputs.renewKey(findOwn(call))),
    'POST rtmp/suspend-third-party': (call) => {
      const input = findOwn(call);
      encoderInputs.suspend(input);
      return { streamId: input.id, suspended: true };
    },
    'GET rtmp/flv/:streamId': ({ params, bearer }) => {
      const input = encoderInputs.find(params.streamId ?? '');
      if (input?.viewToken !== bearer)
        throw new Refusal(401, 'This input does not accept the connection.', { code: 'INPUT_UNAUTHORIZED' });
      // Normally a viewer may come before the encoder and wait. With this difference set, the
      // preview is refused until something arrives.
      if (plain.has('input') && input.entrance.state() !== 'receiving')
        throw new Refusal(404, 'Nothing is sent to this input.');
      return new Reply(200, input.entrance.flv(), { 'content-type': 'video/x-flv' });
    },
  };
};
