/*
 * Serves one page whose script does the rest in the browser, in two loops that run side by side.
 * watch() offers to receive picture and sound, and gathers its candidates first, because the whole
 * offer goes out in a single POST. It starts over after 3 seconds when the connection or the
 * request fails, but a refusal by the service is shown and ends the loop. listen() joins the
 * audience channel with the stream id and token, shows comments, and reconnects after 1 second
 * unless a message that begins with "44" has turned it away.
 */
import { LONGEST_COMMENT } from '../chat/chat';
import { Reply, type Routes } from '../http/routes';

/**
 * Shows a broadcast in any browser on this computer. The token follows the "#", so no address that is sent holds it.
 */
const PAGE = `<!doctype html>
<html lang="en">
<meta charset="utf-8">
<meta name="viewport" content="width=device-width">
<title>Program</title>
<link rel="icon" href="data:,">
<style>
  body { margin: 0; height: 100vh; display: flex; flex-wrap: wrap; background: #000; color: #ccc; font: 1rem/1.4 system-ui; }
  main { position: relative; flex: 1 1 30rem; height: 100%; }
  video { display: block; width: 100%; height: 100%; object-fit: contain; }
  [role=status] { position: absolute; inset: auto 0 1rem; text-align: center; }
  aside { flex: 0 1 20rem; height: 100%; display: flex; flex-direction: column; background: #16181c; }
  ol { flex: 1; margin: 0; padding: 1rem; overflow-y: auto; list-style: none; overflow-wrap: anywhere; }
  li { margin-bottom: .5rem; }
  b { color: #fff; }
  form { display: grid; grid-template-columns: 1fr auto; gap: .5rem; padding: 1rem; }
  input, button { padding: .5rem; border: 1px solid #555; border-radius: .25rem; background: #24272d; color: #fff; font: inherit; }
</style>
<main>
  <video autoplay muted playsinline controls></video>
  <p role="status">Connecting</p>
</main>
<aside>
  <ol role="log" aria-label="Comments"></ol>
  <form>
    <input name="name" aria-label="Your name" placeholder="Your name" maxlength="80">
    <button type="button" name="heart" aria-label="Send a heart">❤️</button>
    <input name="text" aria-label="Comment" placeholder="Comment" maxlength="${LONGEST_COMMENT}" autocomplete="off" required>
    <button>Send</button>
  </form>
</aside>
<script type="module">
  const streamId = location.pathname.split('/').pop();
  const token = location.hash.slice(1);

  const log = document.querySelector('ol');
  const form = document.querySelector('form');
  const show = (author, text) => {
    const [line, name, words] = ['li', 'b', 'bdi'].map((tag) => document.createElement(tag));
    name.textContent = author;
    words.textContent = text;
    line.append(name, ' ', words);
    log.append(line);
    while (log.children.length > 200) log.firstChild.remove();
    line.scrollIntoView();
  };
  // The part of Socket.IO that this page needs: the first digits of a message give its type.
  let socket;
  const emit = (event, content) => socket.send('42/audience,' + JSON.stringify([event, content]));
  const listen = () => {
    socket = new WebSocket(location.origin.replace('http', 'ws') + '/socket.io/?EIO=4&transport=websocket');
    let isWelcome = true;
    socket.onmessage = ({ data }) => {
      if (data.startsWith('0')) socket.send('40/audience,' + JSON.stringify({ streamId, token }));
      else if (data === '2') socket.send('3');
      else if (data.startsWith('44')) { isWelcome = false; socket.close(); }
      else if (data.startsWith('42')) {
        const [event, content] = JSON.parse(data.slice(data.indexOf(',') + 1));
        if (event === 'said') show(content.profileDisplayName || 'Host', content.value);
        else show('Not sent:', content);
      }
    };
    socket.onclose = () => { if (isWelcome) setTimeout(listen, 1000); };
  };
  listen();
  form.onsubmit = (event) => {
    event.preventDefault();
    if (socket.readyState !== WebSocket.OPEN) return;
    emit('comment', { name: form.name.value, text: form.text.value });
    form.text.value = '';
  };
  form.heart.onclick = () => emit('heart', { name: form.name.value });

  const say = (text) => { document.querySelector('[role=status]').textContent = text; };
  const video = document.querySelector('video');
  /** Reconnects for as long as there is something to watch. */
  const watch = async () => {
    const peer = new RTCPeerConnection();
    const stream = new MediaStream();
    const again = () => { peer.close(); setTimeout(watch, 3000); };
    peer.ontrack = ({ track }) => { stream.addTrack(track); video.srcObject = stream; };
    peer.onconnectionstatechange = () => {
      if (peer.connectionState === 'connected') say('');
      if (peer.connectionState !== 'failed' && peer.connectionState !== 'disconnected') return;
      say('Connection lost. Connecting again');
      again();
    };
    peer.addTransceiver('video', { direction: 'recvonly' });
    peer.addTransceiver('audio', { direction: 'recvonly' });
    await peer.setLocalDescription();
    if (peer.iceGatheringState !== 'complete')
      await new Promise((resolve) => { peer.onicegatheringstatechange = () => peer.iceGatheringState === 'complete' && resolve(); });
    const response = await fetch('/webrtc/whep/' + streamId, {
      method: 'POST',
      headers: { 'content-type': 'application/sdp', 'x-app-version': '3.0.0', authorization: 'Bearer ' + token },
      body: peer.localDescription.sdp,
    }).catch(() => undefined);
    if (response?.ok) await peer.setRemoteDescription({ type: 'answer', sdp: await response.text() });
    else if (response) say((await response.json()).message);
    else again();
  };
  watch();
</script>
</html>`;

/**
 * The handler does not look at streamId: an unknown id gets the same page with status 200, and the
 * viewer reads the refusal there once the script has asked for the stream. The page is built once,
 * when this module loads, so nothing about a single call can be put into it. It is a template
 * literal, in which a backtick or a dollar sign with a brace would be taken as the service's own
 * code; that is why the script joins its strings with plus signs. The referrer policy keeps the
 * page's address, which holds the stream id, out of further requests.
 */
export const watchPageRoutes: Routes = {
  'GET watch/:streamId': () =>
    new Reply(200, PAGE, { 'content-type': 'text/html; charset=utf-8', 'referrer-policy': 'no-referrer' }),
};
