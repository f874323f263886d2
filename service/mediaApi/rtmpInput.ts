import { asText } from '../http/fields';
import { Refusal } from '../http/refusal';
import { type Call, Reply, type Routes } from '../http/routes';
import type { EncoderInput } from './encoderInputs';
import type { MediaServices } from './services';

export const rtmpInputRoutes = ({ signIns, encoderInputs, rtmpPort }: MediaServices): Routes => {
  const describe = ({ calledAt }: Call, { id, streamKey, keyVersion, viewToken, entrance }: EncoderInput) => ({
    streamId: id,
    ingestServerUrl: `rtmp://${new URL(calledAt).hostname}:${rtmpPort}/live/`,
    streamKey,
    keyVersion,
    previewUrl: `${calledAt}/rtmp/flv/${id}`,
    previewAuthorization: { scheme: 'Bearer', token: viewToken },
    inputReady: entrance.state() === 'receiving',
    inputStatus: entrance.state(),
  });
  const findOwn = (call: Call): EncoderInput => {
    const { account } = signIns.signedIn(call);
    const input = encoderInputs.find(asText(call.body.streamId));
    if (input?.accountId !== account.id) throw new Refusal(404, 'This input has ended.', { code: 'STREAM_NOT_FOUND' });
    return input;
  };

  return {
    'POST rtmp/create-rtmp-server': (call) => describe(call, encoderInputs.open(signIns.signedIn(call))),
    'POST rtmp/third-party-status': (call) => describe(call, findOwn(call)),
    'POST rtmp/regenerate-stream-key': (call) => describe(call, encoderInputs.renewKey(findOwn(call))),
    'POST rtmp/suspend-third-party': (call) => {
      const { id, accountId } = findOwn(call);
      return { streamId: id, suspended: encoderInputs.end(id, accountId) };
    },
    'GET rtmp/flv/:streamId': ({ params, bearer }) => {
      const input = encoderInputs.find(params.streamId ?? '');
      if (input?.viewToken !== bearer)
        throw new Refusal(401, 'This input does not accept the connection.', { code: 'INPUT_UNAUTHORIZED' });
      return new Reply(200, input.entrance.flv(), { 'content-type': 'video/x-flv' });
    },
  };
};
