import type { Page } from 'playwright-core';

type Picture = { width: number; height: number; frameRate: number; bitrateKbps: number };
export type SenderStatistics = { frameWidth: number; framesEncoded: number; bytesSent: number; packetsLost: number };
type Publication = { peer: RTCPeerConnection; worker: Worker };
type Held = { publication: Publication; viewer: RTCPeerConnection; video: HTMLVideoElement };

/** Bits of the frame's number, drawn as squares, that a judge reads back from the received picture. */
export const NUMBER_BITS = 16;
export const SQUARE = 32;

/** Publishes a moving picture whose frames are numbered, and a beep each second together with a white square. */
export const publish = async (page: Page, exchange: (offer: string) => Promise<string>, given: Picture) => {
  const offer = await page.evaluate(
    async ({ width, height, frameRate, bitrateKbps, bits, square }) => {
      const audio = new AudioContext({ sampleRate: 48_000, latencyHint: 'interactive' });
      const output = audio.createMediaStreamDestination();
      const tone = new OscillatorNode(audio, { frequency: 1000 });
      const gain = new GainNode(audio, { gain: 0 });
      tone.connect(gain).connect(output);
      tone.start();
      const firstBeep = Math.ceil(audio.currentTime) + 1;
      for (let second = firstBeep; second < firstBeep + 3600; second += 1) {
        gain.gain.setValueAtTime(0.5, second);
        gain.gain.setValueAtTime(0, second + 0.1);
      }

      const canvas = document.createElement('canvas');
      Object.assign(canvas, { width, height });
      const context = canvas.getContext('2d', { alpha: false });
      const [picture] = canvas.captureStream(0).getVideoTracks() as CanvasCaptureMediaStreamTrack[];
      const [sound] = output.stream.getAudioTracks();
      if (!context || !picture || !sound) throw new Error('There is nothing to publish.');
      picture.contentHint = 'motion';
      sound.contentHint = 'music';

      const draw = (number: number) => {
        const hue = (number * 2) % 360;
        context.fillStyle = `hsl(${hue} 60% 40%)`;
        context.fillRect(0, 0, width, height);
        for (let index = 0; index < 60; index += 1) {
          context.fillStyle = `hsl(${(index * 37 + number) % 360} 80% 60%)`;
          context.fillRect(
            (index * 211 + number * (3 + (index % 7))) % width,
            100 + ((index * 97) % (height - 200)),
            90,
            60,
          );
        }
        const isBeeping = audio.currentTime >= firstBeep && audio.currentTime % 1 < 0.1;
        for (let bit = 0; bit <= bits; bit += 1) {
          const isWhite = bit === bits ? isBeeping : (number >> bit) & 1;
          context.fillStyle = isWhite ? '#fff' : '#000';
          context.fillRect(bit * square, 0, square, square);
        }
        picture.requestFrame();
      };
      // A worker's timer is exact where the page's own is held back.
      const clock = `let n = 0; const start = performance.now(); const tick = () => {
        postMessage(n++); setTimeout(tick, start + n * ${1000 / frameRate} - performance.now()); }; tick();`;
      const worker = new Worker(URL.createObjectURL(new Blob([clock])));
      worker.onmessage = ({ data }) => draw(data);

      const peer = new RTCPeerConnection();
      const stream = new MediaStream([picture, sound]);
      const senders = [picture, sound].map((track) => peer.addTrack(track, stream));
      const parameters = senders[0]?.getParameters();
      if (parameters?.encodings[0]) {
        Object.assign(parameters.encodings[0], { maxBitrate: bitrateKbps * 1000, maxFramerate: frameRate });
        await senders[0]?.setParameters({ ...parameters, degradationPreference: 'maintain-resolution' });
      }
      const codecs = RTCRtpSender.getCapabilities('video')?.codecs ?? [];
      peer.getTransceivers()[0]?.setCodecPreferences(codecs.filter(({ mimeType }) => mimeType === 'video/H264'));
      (window as unknown as Held).publication = { peer, worker };
      await peer.setLocalDescription();
      await new Promise((resolve) => setTimeout(resolve, 300));
      return peer.localDescription?.sdp ?? '';
    },
    { ...given, bits: NUMBER_BITS, square: SQUARE },
  );
  const answer = await exchange(offer);
  await page.evaluate(
    (sdp) => (window as unknown as Held).publication.peer.setRemoteDescription({ type: 'answer', sdp }),
    answer,
  );
};

export const senderStatistics = (page: Page): Promise<SenderStatistics> =>
  page.evaluate(async () => {
    const report = [...(await (window as unknown as Held).publication.peer.getStats()).values()];
    const sent = report.find(({ type, kind }) => type === 'outbound-rtp' && kind === 'video');
    const heard = report.find(({ type, kind }) => type === 'remote-inbound-rtp' && kind === 'video');
    const {
      frameWidth,
      framesEncoded,
      bytesSent,
      qualityLimitationReason,
      qualityLimitationDurations,
      keyFramesEncoded,
      nackCount,
      pliCount,
      framesPerSecond,
      totalEncodeTime,
    } = sent;
    return {
      frameWidth,
      framesEncoded,
      bytesSent,
      packetsLost: heard?.packetsLost ?? 0,
      qualityLimitationReason,
      qualityLimitationDurations,
      keyFramesEncoded,
      nackCount,
      pliCount,
      framesPerSecond,
      totalEncodeTime,
    };
  });

/** How long a viewer that joins now waits for its first picture. */
export const view = async (page: Page, exchange: (offer: string) => Promise<string>): Promise<number> => {
  const offer = await page.evaluate(async () => {
    const viewer = new RTCPeerConnection();
    viewer.addTransceiver('video', { direction: 'recvonly' });
    viewer.addTransceiver('audio', { direction: 'recvonly' });
    const video = document.createElement('video');
    const stream = new MediaStream();
    Object.assign(video, { autoplay: true, srcObject: stream });
    document.body.append(video);
    viewer.ontrack = ({ track }) => stream.addTrack(track);
    Object.assign(window, { viewer, video });
    await viewer.setLocalDescription();
    await new Promise((resolve) => setTimeout(resolve, 300));
    return viewer.localDescription?.sdp ?? '';
  });
  const askedAt = performance.now();
  const answer = await exchange(offer);
  await page.evaluate(async (sdp) => {
    const { viewer, video } = window as unknown as Held;
    const shown = new Promise((resolve) => video.requestVideoFrameCallback(resolve));
    await viewer.setRemoteDescription({ type: 'answer', sdp });
    await shown;
  }, answer);
  return performance.now() - askedAt;
};
