/*
 * Turns each broadcast action of the host into a request to the media API, and the answer into a
 * typed result. A method first checks the token and, where one is needed, the stream id, then
 * builds the body and sends it. Nearly everything goes through `post`, which offers a full and a
 * reduced body and adds the client's metadata; only the query for the active broadcast calls the
 * client directly. Answers are read by the functions of the neighbouring modules, which may throw
 * even after a successful status. No broadcast is remembered here, so callers pass the stream id
 * every time.
 */
import type { BroadcastSetup, NamedStream, Signed } from '../../bridge/broadcast/broadcastSetup';
import type {
  ActiveVero,
  ActiveVeroRequest,
  DestinationSyncRequest,
  OwnedStreamEndRequest,
  OwnerIngestRequest,
} from '../../bridge/broadcast/stream';
import { textOf } from '../../bridge/reading';
import { createExtraFields } from '../api/extraFields';
import { normalizeAxiosError, ownStatusOf, statusOf } from '../api/failures';
import type { ServerClients } from '../api/serverClients';
import type { HostLog } from '../hostLog/hostLog';
import { buildSelectedDestinationsForMedia } from '../platforms/mediaDestinations';
import { readRtmpInput } from './rtmpInputAnswers';
import { readActiveVero, readOwnerIngest, readPublishSession, recordIn } from './sessionAnswers';
import {
  enabledDestinations,
  listOf,
  ownerIngestBody,
  requiredToken,
  type SessionBody,
  type SessionRequest,
  sessionBody,
  streamIdOf,
  titleAndOrientation,
} from './sessionRequests';

/** The service answers only when every platform has ended the broadcast. */
const OWNED_STREAM_END_TIMEOUT_MS = 90_000;
/**
 * Much shorter than the limit for ending a broadcast, which has to wait for the platforms.
 */
const SUSPEND_TIMEOUT_MS = 15_000;
/** The service does not know the broadcast, or no longer. A gateway's answer does not count. */
const NOT_THERE = [404, 410];

type Given = {
  clients: Pick<ServerClients, 'mediaAxios' | 'getDesktopClientMetadata' | 'mediaApiBaseUrl'>;
  log: Pick<HostLog, 'info'>;
};

/** Fields that help a service that knows them. For an RTMP server, `destinationId` is one of them. */
const withoutExtras = (body: object): object =>
  JSON.parse(
    JSON.stringify(body, function (this: object, name, value) {
      // `JSON.stringify` calls the replacer with the surrounding object as `this`, so it must not
      // be an arrow function. `{ serverURL, destinationId }` loses its `destinationId`, while `{
      // platform, destinationId }` keeps it. Nested objects are covered as well.
      const isExtra = ['isRecovery', 'hasFailed'].includes(name) || (name === 'destinationId' && 'serverURL' in this);
      return isExtra ? undefined : value;
    }),
  );

/**
 * All requests to the media API about broadcasts go through here. Errors have a message for the operator. No request is
 * repeated, except without its extra fields.
 */
export const createSessionManager = ({ clients, log }: Given) => {
  // Created once for each manager, so all its posts share it.
  const sendKnownFields = createExtraFields();
  // The metadata is spread last, so it wins over a body field of the same name. It is added to
  // whichever body is sent, full or plain.
  const post = (path: string, token: string, given: object, timeoutMs?: number) =>
    sendKnownFields(path, { full: given, plain: withoutExtras(given) }, (body) =>
      clients.mediaAxios(path, {
        method: 'POST',
        token,
        body: { ...body, ...clients.getDesktopClientMetadata() },
        timeoutMs,
      }),
    );

  /** Logs the target without addresses and keys. */
  const logTarget = (name: string, { selectedDestinations, sourceType }: SessionBody & { sourceType?: string }) => {
    // Fields are picked by name, so a field added to a destination later stays out of the log
    // until it is listed here.
    const target = {
      environment: clients.getDesktopClientMetadata().environment,
      mediaApiBaseUrl: clients.mediaApiBaseUrl(),
      sourceType,
      destinations: selectedDestinations.map(({ platform, platformType, destinationId, serviceName }) => ({
        platform,
        platformType,
        destinationId,
        serviceName,
      })),
    };
    log.info('stream', `[VarNelo Desktop] media:${name} target ${JSON.stringify(target)}`);
  };

  // Throws before anything is sent. As the callers are async, they reject with this message.
  const requiredStreamId = (request: NamedStream): string => {
    const streamId = streamIdOf(request);
    if (!streamId) throw new Error('streamId is required.');
    return streamId;
  };

  return {
    createWebrtcOwnerIngestSession: async (request: OwnerIngestRequest) => {
      // The token is checked before the body is built and the target is logged, so a request
      // without one leaves no log entry.
      const token = requiredToken(request);
      const body = ownerIngestBody(request);
      logTarget('webrtc-owner-ingest', body);
      return readOwnerIngest(await post('webrtc/owner-ingest', token, body));
    },
    /** For a stream that is sent over RTMP. */
    createSession: async (request: SessionRequest) => {
      const token = requiredToken(request);
      const body = sessionBody(request);
      logTarget('create-rtmp-server', body);
      return readPublishSession(await post('rtmp/create-rtmp-server', token, body));
    },

    updateDestinations: async (request: DestinationSyncRequest) => {
      const token = requiredToken(request);
      const streamId = streamIdOf(request);
      if (!streamId) throw new Error('Vero stream id is missing.');
      // Both lists go through the same conversion, so a destination has the same form in the full
      // list and in the list of additions.
      const selectedDestinations = buildSelectedDestinationsForMedia(listOf(request.destinations));
      const newSelectedDestinations = buildSelectedDestinationsForMedia(listOf(request.addedDestinations));
      // The stream id is sent under three names and the additions under two, so a service that
      // reads any one of them finds the value. The full list is what should apply now; the other
      // lists describe the change.
      const { status, data } = await post('rtmp/sync-destinations', token, {
        streamId,
        streamID: streamId,
        veroStreamId: streamId,
        selectedDestinations,
        newSelectedDestinations,
        addedDestinations: newSelectedDestinations,
        removedDestinationIds: listOf(request.removedDestinationIds).map(String),
        previousDestinationIds: listOf(request.previousDestinationIds).map(String),
        ...titleAndOrientation(request),
      });
      // The converted lists are returned too, so the caller sees what was sent, not what it passed
      // in.
      return { ok: true as const, status, raw: data, selectedDestinations, newSelectedDestinations };
    },

    getActiveVero: async (request: ActiveVeroRequest): Promise<ActiveVero> => {
      const token = requiredToken(request);
      const { clientType, platform } = clients.getDesktopClientMetadata();
      const params = { userId: textOf(request.userId).trim(), clientType, platform };
      try {
        return readActiveVero(await clients.mediaAxios('rtmp/active-live', { token, params }));
      } catch (failure) {
        // For this query, 404 and 405 mean that no broadcast was found. Any other failure is
        // thrown on, because an outage must not look like the end of a broadcast.
        if (![404, 405].includes(statusOf(failure))) throw failure;
        const message = normalizeAxiosError(failure, 'No active live stream was found.');
        return { ok: true, isVero: false, streamId: '', message };
      }
    },

    endOwnedStream: async (request: OwnedStreamEndRequest) => {
      const token = requiredToken(request);
      const streamId = requiredStreamId(request);
      // Only a real `true` sets the flag; otherwise the field is absent. It is one of the extra
      // fields, so the plain body never has it.
      const body = { streamId, ...(request.hasFailed === true && { hasFailed: true }) };
      // The `catch` belongs to the request alone, so it does not hide errors from reading the
      // answer below.
      const { status, data } = await post('rtmp/end-stream', token, body, OWNED_STREAM_END_TIMEOUT_MS).catch(
        (failure) => {
          if (!NOT_THERE.includes(ownStatusOf(failure))) throw failure;
          // Ending a broadcast twice therefore succeeds. After a 410 the result has `ok: true`,
          // status 410, the requested id, `ended: false` and `alreadyEnded: true`.
          return { status: ownStatusOf(failure), data: { alreadyEnded: true } };
        },
      );
      // Works for the service's answer, wrapped in `data` or not, and for the substitute above.
      const record = recordIn(data);
      return {
        ok: true as const,
        status,
        streamId: String(record.streamId || streamId),
        ended: Boolean(record.ended),
        alreadyEnded: Boolean(record.alreadyEnded),
        raw: data,
      };
    },

    /** The encoder only sends to the Studio, not to an audience. So there are no destinations. */
    createThirdPartyRtmpSession: async (request: BroadcastSetup & { name?: string }) =>
      readRtmpInput(
        await post('rtmp/create-rtmp-server', requiredToken(request), {
          selectedDestinations: [],
          ...titleAndOrientation(request),
          sourceType: 'third-party-rtmp',
          ingestOnly: true,
          inputProtocol: 'rtmp',
        }),
        { name: request.name },
      ),
    getThirdPartyRtmpStatus: async (request: Signed & NamedStream) => {
      const token = requiredToken(request);
      const streamId = requiredStreamId(request);
      // The requested id is handed to the reader as well, so the result names the stream even if
      // the answer leaves it out.
      return readRtmpInput(await post('rtmp/third-party-status', token, { streamId }), { streamId });
    },
    regenerateThirdPartyRtmpKey: async (request: Signed & NamedStream) => {
      const token = requiredToken(request);
      const streamId = requiredStreamId(request);
      // The new key is in the result's `streamKey`. The caller must register it, as the handlers
      // for RTMP inputs do, so that it can be masked in later messages.
      return readRtmpInput(await post('rtmp/regenerate-stream-key', token, { streamId }), { streamId });
    },
    /** Sends the input directly to an audience, without the Studio. Without destinations, it is sent to nobody. */
    activateThirdPartyRtmp: async (request: Signed & NamedStream & Pick<BroadcastSetup, 'destinations'>) => {
      const token = requiredToken(request);
      const streamId = requiredStreamId(request);
      // Takes the enabled destinations of the request, whereas `updateDestinations` sends the
      // lists it is given.
      const selectedDestinations = buildSelectedDestinationsForMedia(enabledDestinations(request));
      return readRtmpInput(await post('rtmp/activate-third-party', token, { streamId, selectedDestinations }), {
        streamId,
      });
    },
    suspendThirdPartyRtmp: async (request: Signed & NamedStream) => {
      const token = requiredToken(request);
      const streamId = requiredStreamId(request);
      // The answer's content is not used; success is simply that the promise resolves. Unlike in
      // `endOwnedStream`, a 404 or 410 rejects here.
      await post('rtmp/suspend-third-party', token, { streamId }, SUSPEND_TIMEOUT_MS);
    },
  };
};
export type SessionManager = ReturnType<typeof createSessionManager>;
