import { asList, asText } from '../http/fields';
import { Refusal } from '../http/refusal';
import type { Routes } from '../http/routes';
import { readDestinations } from './destinations';
import { readQuality } from './quality';
import type { MediaServices } from './services';

const LONGEST_TITLE = 100;

export const ownerIngestRoutes = ({ signIns, connectedAccounts, broadcasts }: MediaServices): Routes => ({
  'POST webrtc/owner-ingest': async (call) => {
    const signedIn = signIns.signedIn(call);
    const { body, calledAt } = call;
    if (asList(body.selectedDestinations).length === 0)
      throw new Refusal(400, 'Please select at least one destination to start streaming.');
    const destinations = readDestinations(body.selectedDestinations, signedIn.account.id, connectedAccounts);
    const { video, audioBitrateKbps } = readQuality(body);
    const broadcast = await broadcasts.open(signedIn, {
      title: asText(body.title).slice(0, LONGEST_TITLE),
      source: asText(body.broadcastSource),
      calledAt,
      destinations,
      video,
    });
    return {
      streamId: broadcast.id,
      shortUserToken: broadcast.viewToken,
      transport: 'webrtc',
      inputProtocol: 'whip',
      ingest: {
        whipUrl: `${calledAt}/webrtc/whip/${broadcast.id}`,
        authorization: { scheme: 'Bearer', token: broadcast.publishToken },
        iceServers: [],
        video,
        audio: { sampleRate: 48_000, channels: 2, bitrateKbps: audioBitrateKbps },
      },
    };
  },
});
