/*
 * Opens a broadcast that the Studio sends over WebRTC, and answers with all that its WHIP client
 * needs: the address, the token and the limits for picture and sound.
 */
import type { Routes } from '../http/routes';
import { readNewBroadcast } from './newBroadcast';
import { readQuality } from './quality';
import type { MediaServices } from './services';

export const ownerIngestRoutes = ({ signIns, connectedAccounts, broadcasts }: MediaServices): Routes => ({
  'POST webrtc/owner-ingest': async (call) => {
    const signedIn = signIns.signedIn(call);
    const { video, audioBitrateKbps } = readQuality(call.body);
    // The body is read completely before open is called, so a refused destination leaves no
    // broadcast behind.
    const broadcast = await broadcasts.open(signedIn, readNewBroadcast(call, signedIn.account.id, connectedAccounts));
    // The two tokens differ in use: viewToken admits viewers, publishToken admits the sender.
    return {
      streamId: broadcast.id,
      shortUserToken: broadcast.viewToken,
      transport: 'webrtc',
      inputProtocol: 'whip',
      ingest: {
        whipUrl: `${call.calledAt}/webrtc/whip/${broadcast.id}`,
        authorization: { scheme: 'Bearer', token: broadcast.publishToken },
        iceServers: [],
        // FFmpeg passes the picture on as it comes, and most RTMP receivers break when its size changes.
        video: { ...video, degradationPreference: 'maintain-resolution' },
        audio: { sampleRate: 48_000, channels: 2, bitrateKbps: audioBitrateKbps },
      },
    };
  },
});
