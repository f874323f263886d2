import { Reply, type Routes } from '../http/routes';

/** Shows a broadcast in any browser on this computer. The token stands behind the "#", so it is never sent in an address. */
const PAGE = `<!doctype html>
<html lang="en">
<meta charset="utf-8">
<title>Program</title>
<link rel="icon" href="data:,">
<style>
  body { margin: 0; background: #000; color: #ccc; font: 1rem system-ui; }
  video { width: 100vw; height: 100vh; object-fit: contain; }
  p { position: fixed; inset: auto 0 1rem; text-align: center; }
</style>
<video autoplay muted playsinline controls></video>
<p role="status">Connecting</p>
<script type="module">
  const say = (text) => { document.querySelector('p').textContent = text; };
  const peer = new RTCPeerConnection();
  const stream = new MediaStream();
  document.querySelector('video').srcObject = stream;
  peer.ontrack = ({ track }) => stream.addTrack(track);
  peer.onconnectionstatechange = () => {
    const words = { new: 'Connecting', connecting: 'Connecting', connected: '' };
    say(words[peer.connectionState] ?? 'The broadcast has ended or cannot be reached.');
  };
  peer.addTransceiver('video', { direction: 'recvonly' });
  peer.addTransceiver('audio', { direction: 'recvonly' });
  await peer.setLocalDescription();
  if (peer.iceGatheringState !== 'complete')
    await new Promise((resolve) => { peer.onicegatheringstatechange = () => peer.iceGatheringState === 'complete' && resolve(); });
  const response = await fetch(location.pathname.replace('/watch/', '/webrtc/whep/'), {
    method: 'POST',
    headers: { 'content-type': 'application/sdp', 'x-app-version': '3.0.0', authorization: 'Bearer ' + location.hash.slice(1) },
    body: peer.localDescription.sdp,
  });
  if (response.ok) await peer.setRemoteDescription({ type: 'answer', sdp: await response.text() });
  else say((await response.json()).message);
</script>
</html>`;

export const watchPageRoutes: Routes = {
  'GET watch/:streamId': () =>
    new Reply(200, PAGE, { 'content-type': 'text/html; charset=utf-8', 'referrer-policy': 'no-referrer' }),
};
