/*
 * Makes a test signal inside a browser page and sends it over WebRTC, either directly or through
 * the page's own camera and microphone calls. The signal's picture and sound follow one audio
 * clock, so a recording reveals how far they have drifted apart. Tracks and connections cannot
 * leave the page, so they stay on its window, where later calls find them. Statistics therefore
 * need a publication first. Publishing and viewing leave the transport of offer and answer to the
 * caller's exchange function.
 */
import type { Page } from 'playwright-core';

type Picture = { width: number; height: number; frameRate: number; maxBitrateKbps: number };
export type SenderStatistics = {
  frameWidth: number;
  framesEncoded: number;
  framesPerSecond: number;
  bytesSent: number;
  qualityLimitationReason: string;
  /** As reported by the media server. */
  packetsLost: number;
};
type Publication = { peer: RTCPeerConnection };
type Signal = { picture: MediaStreamTrack; sound: MediaStreamTrack; worker: Worker };
/**
 * What the functions below leave on the window for each other. Each part exists only after the
 * function that sets it has run.
 */
type Held = { signal: Signal; publication: Publication; viewer: RTCPeerConnection; video: HTMLVideoElement };

/** Each picture shows the time of its sound in milliseconds within the minute, as bits in black and white. */
export const TIME_BITS = 16;
/**
 * The side of a square in pixels, in a picture at full size. The analysis crops the same area from
 * the top left corner, so both must use this value.
 */
export const SQUARE = 32;

/** A moving picture that shows the time of its sound, and a sound that beeps each full second. */
const makeSignal = (page: Page, given: Omit<Picture, 'maxBitrateKbps'> & { square: number }) =>
  page.evaluate(
    ({ width, height, frameRate, bits, square }) => {
      const audio = new AudioContext({ sampleRate: 48_000, latencyHint: 'interactive' });
      const output = audio.createMediaStreamDestination();
      const tone = new OscillatorNode(audio, { frequency: 1000 });
      const gain = new GainNode(audio, { gain: 0 });
      // The tone never stops; the gain lets it through for the first 100 ms of each second.
      tone.connect(gain).connect(output);
      tone.start();
      // Leaves at least a second to schedule the beeps: at 0.2 s the first one comes at 2 s. The
      // loop plans an hour of them in advance, so a busy page cannot delay them.
      const firstBeep = Math.ceil(audio.currentTime) + 1;
      for (let second = firstBeep; second < firstBeep + 3600; second += 1) {
        gain.gain.setValueAtTime(0.5, second);
        gain.gain.setValueAtTime(0, second + 0.1);
      }

      const canvas = document.createElement('canvas');
      Object.assign(canvas, { width, height });
      const context = canvas.getContext('2d', { alpha: false });
      // With a rate of 0, the stream takes a picture only when requestFrame is called, so it never
      // catches one that is half drawn.
      const [picture] = canvas.captureStream(0).getVideoTracks() as CanvasCaptureMediaStreamTrack[];
      const [sound] = output.stream.getAudioTracks();
      if (!context || !picture || !sound) throw new Error('There is nothing to publish.');
      picture.contentHint = 'motion';
      sound.contentHint = 'music';

      // An encoder cannot predict noise, so it needs the whole bitrate.
      const noise = new OffscreenCanvas(1024, 1024);
      const grains = new ImageData(1024, 1024);
      // getRandomValues refuses more than 65,536 bytes at once, so the 4 MiB are filled in 64
      // steps.
      for (let at = 0; at < grains.data.length; at += 65_536)
        crypto.getRandomValues(new Uint8Array(grains.data.buffer, at, 65_536));
      noise.getContext('2d')?.putImageData(grains, 0, 0);

      const draw = (number: number) => {
        context.fillStyle = `hsl(${number % 360} 60% 40%)`;
        context.fillRect(0, 0, width, height);
        // Position and size are given for a width of 1920 and scaled to the real one. At a width
        // of 960, picture 100 has its noise at 50, 150 with a size of 240 by 180.
        const place = [number % 800, 300, 480, 360].map((length) => (length * width) / 1920) as [
          number,
          number,
          number,
          number,
        ];
        // The part of the noise changes with each picture too. Otherwise the encoder could follow
        // the moving rectangle and save its bits.
        context.drawImage(noise, (number * 173) % 500, (number * 89) % 500, place[2] / 1.5, place[3] / 1.5, ...place);
        // Reads the clock that also schedules the beeps. At 61.25 s this is 1250, so the squares
        // 1, 5, 6, 7 and 10 are white, counted from 0 at the left. The highest value, 59,999, fits
        // into 16 bits.
        const time = Math.floor(audio.currentTime * 1000) % 60_000;
        for (let bit = 0; bit < bits; bit += 1) {
          context.fillStyle = (time >> bit) & 1 ? '#fff' : '#000';
          context.fillRect(bit * square, 0, square, square);
        }
        picture.requestFrame();
      };
      // A worker's timer is exact, even when the page's own is throttled.
      const clock = `let n = 0; const start = performance.now(); const tick = () => {
        postMessage(n++); setTimeout(tick, start + n * ${1000 / frameRate} - performance.now()); }; tick();`;
      // Each tick is planned from the start, not from the tick before, so a late one does not
      // delay the rest.
      const worker = new Worker(URL.createObjectURL(new Blob([clock])));
      worker.onmessage = ({ data }) => draw(data);
      (window as unknown as Held).signal = { picture, sound, worker };
    },
    { ...given, bits: TIME_BITS },
  );

/** Makes every camera and microphone that the page opens from now on return the signal, for a program of 1920x1080. */
export const putSignalOnDevices = async (page: Page): Promise<void> => {
  // The program shows this picture at twice its size, so squares of half the size end up as large
  // as the analysis expects.
  await makeSignal(page, { width: 960, height: 540, frameRate: 30, square: SQUARE / 2 });
  await page.evaluate(() => {
    const { picture, sound } = (window as unknown as Held).signal;
    const open = navigator.mediaDevices.getUserMedia.bind(navigator.mediaDevices);
    navigator.mediaDevices.getUserMedia = async (wanted) => {
      // Still opens the real device, because its label and id are needed below and a refusal
      // should reach the Studio as usual.
      const [device] = (await open(wanted)).getTracks();
      // A clone, so that the Studio can stop its track without ending the signal for the next
      // caller.
      const track = (wanted?.video ? picture : sound).clone();
      // The Studio releases a track whose device is not in the list.
      const settings = { ...track.getSettings(), deviceId: device?.getSettings().deviceId };
      Object.defineProperties(track, { label: { value: device?.label }, getSettings: { value: () => settings } });
      device?.stop();
      return new MediaStream([track]);
    };
  });
};

export const publish = async (page: Page, exchange: (offer: string) => Promise<string>, given: Picture) => {
  await makeSignal(page, { ...given, square: SQUARE });
  const offer = await page.evaluate(async ({ frameRate, maxBitrateKbps }) => {
    const { picture, sound } = (window as unknown as Held).signal;
    const peer = new RTCPeerConnection();
    const stream = new MediaStream([picture, sound]);
    const senders = [picture, sound].map((track) => peer.addTrack(track, stream));
    // setParameters accepts only what getParameters has just returned, so the limits are written
    // into that object. The bitrate is in bits per second: 6000 kbps become 6,000,000.
    const parameters = senders[0]?.getParameters();
    if (parameters?.encodings[0]) {
      Object.assign(parameters.encodings[0], { maxBitrate: maxBitrateKbps * 1000, maxFramerate: frameRate });
      await senders[0]?.setParameters({ ...parameters, degradationPreference: 'maintain-resolution' });
    }
    const codecs = RTCRtpSender.getCapabilities('video')?.codecs ?? [];
    // Must come before the local description, which fixes the offered codecs. The first
    // transceiver is the picture's, because its track was added first.
    peer.getTransceivers()[0]?.setCodecPreferences(codecs.filter(({ mimeType }) => mimeType === 'video/H264'));
    (window as unknown as Held).publication = { peer };
    await peer.setLocalDescription();
    // The offer is handed over just once, so it has to contain the network candidates. They arrive
    // after setLocalDescription, and those found within this time are in the description that is
    // read next.
    await new Promise((resolve) => setTimeout(resolve, 300));
    return peer.localDescription?.sdp ?? '';
  }, given);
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
    // Comes from the receiver's reports, so it is missing until the first one has arrived.
    const heard = report.find(({ type, kind }) => type === 'remote-inbound-rtp' && kind === 'video');
    const { frameWidth, framesEncoded, framesPerSecond, bytesSent, qualityLimitationReason } = sent;
    const packetsLost = heard?.packetsLost;
    return { frameWidth, framesEncoded, framesPerSecond, bytesSent, qualityLimitationReason, packetsLost };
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
  // Starts after the offer is complete, so the time includes the exchange but not the search for
  // candidates.
  const askedAt = performance.now();
  const answer = await exchange(offer);
  await page.evaluate(async (sdp) => {
    const { viewer, video } = window as unknown as Held;
    // Asks for the picture before the answer is set, so that the first one cannot be missed.
    const shown = new Promise((resolve) => video.requestVideoFrameCallback(resolve));
    await viewer.setRemoteDescription({ type: 'answer', sdp });
    await shown;
  }, answer);
  return performance.now() - askedAt;
};
