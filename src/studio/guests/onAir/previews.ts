import { type Store, watch, watchFields } from '../../../store';
import type { Feeds } from '../../feeds';
import {
  type GuestRelay,
  guestNameOf,
  isAdmitted,
  isContributor,
  isGuestGone,
  isInviteSlot,
  isRemotePreviewReady,
  isRtmpInput,
  isSharedScreen,
  isSilentAttendee,
  partOf,
  type RelayRecord,
  remoteLayerId,
  streamAddressOf,
} from '../../remote';
import { isContributing, type StudioState } from '../../runtime';
import type { Sound } from '../../sound';
import { type PreviewExpectations, startWhepPreview } from '../../webrtc';
import type { GuestList } from '../guestList';
import { readStream, UNREADABLE } from '../rtmpInput/readStream';
import { type Attempt, keepConnected, withStreamAlone } from './keepConnected';

const RECEIVING = { inputReady: true, inputStatus: 'receiving', status: 'receiving' } as const;
const OFFLINE = { inputReady: false, inputStatus: 'offline', status: 'offline' } as const;
const NO_SIZE = { videoWidth: undefined, videoHeight: undefined };
/** An encoder may begin at any moment, and each try is one short request. */
const LONGEST_ENCODER_PAUSE_MS = 4000;
/** Of these tries, so that the service is asked about every half minute. */
const CHECKS_INPUT_EVERY = 8;
/** How long a guest's app may take to send on a new connection after the host has muted or unmuted them. */
const SENDS_ANEW_WITHIN_MS = 15_000;
const SENDING = ['connected', 'receiving', 'ready'];

type Given = {
  store: Store<StudioState>;
  list: Pick<GuestList, 'find' | 'patchRelay'>;
  feeds: Pick<Feeds, 'sources' | 'setTrack' | 'setResting'>;
  sound: { actions: Pick<Sound['actions'], 'injectGuestTrack' | 'setEncoderTrack'> };
  /** Asks the service for the status and the address of the encoder's input. */
  checkInput: () => Promise<unknown>;
  addLog: (line: string) => void;
};

/** Half a second, then up to four. */
const encoderPauseAfterMs = (failures: number): number => Math.min(LONGEST_ENCODER_PAUSE_MS, 250 * 2 ** failures);

/** Some services offer an encoder's picture over WebRTC alone. */
const isEncoderReceived = (relay: RelayRecord): boolean =>
  isRtmpInput(relay) &&
  (relay.activated === true || relay.isWatched === true) &&
  (streamAddressOf(relay) !== '' || Boolean(relay.whepPreviewUrl && relay.authorization?.token));

/** Does not depend on the layers: a guest who is not shown is still heard. */
const isGuestReceived = (relay: RelayRecord): boolean =>
  isContributor(relay) &&
  !isInviteSlot(relay) &&
  isAdmitted(relay) &&
  !isGuestGone(relay) &&
  !isSilentAttendee(relay) &&
  SENDING.includes(relay.status) &&
  (streamAddressOf(relay) !== '' || (Boolean(relay.authorization?.token) && isRemotePreviewReady(relay)));

export const isReceived = (relay: RelayRecord): boolean => isEncoderReceived(relay) || isGuestReceived(relay);

/**
 * Studio has joined a show of its own account. It must not receive the guests there, or their sound would go in
 * circles.
 */
const isInOwnProduction = (state: StudioState): boolean =>
  isContributing(state) && state.contributorSession.production?.id === state.remoteProduction?.id;

/** The operator has taken the picture off the air. The last frame must not appear again when it is released. */
const isHeldBack = ({ isCameraHeld, remoteVideoMuted }: GuestRelay): boolean =>
  isCameraHeld === true || remoteVideoMuted === true;

/**
 * A connection is kept while this stays the same. Tokens may change with each answer; the next connection uses the
 * newest.
 */
const addressOf = (relay: GuestRelay): string =>
  (isRtmpInput(relay) && relay.streamId) || streamAddressOf(relay) || withStreamAlone(relay.whepPreviewUrl ?? '');

/** The name of a guest's channel without the prefix "guest:". */
const voiceOf = ({ audioChannelName = '' }: GuestRelay): string => audioChannelName.replace(/^guest:/, '');

/** Receives picture and sound: one connection for each guest, however many layers show them. */
export const createPreviews = ({ store, list, feeds, sound, checkInput, addLog }: Given) => {
  const lines = new Map<string, { address: string; end: () => void }>();
  /** By relay id. A picture stays when its connection ends. */
  const pictures = new Map<string, MediaStreamTrack>();

  /** Replaces the guest's previous picture, which has stayed until now. */
  const show = (relayId: string, picture: MediaStreamTrack) => {
    feeds.setResting(picture, isHeldBack(list.find(relayId) ?? { id: relayId }));
    feeds.setTrack(remoteLayerId(relayId), picture, { isContinued: true });
    pictures.get(relayId)?.stop();
    pictures.set(relayId, picture);
  };

  /** Without a track, the sound ends. */
  const hear = (relay: RelayRecord, tracks: MediaStreamTrack[] = []) => {
    if (isRtmpInput(relay) || streamAddressOf(relay)) sound.actions.setEncoderTrack(relay, tracks[0] ?? null);
    else sound.actions.injectGuestTrack(voiceOf(relay), new MediaStream(tracks), guestNameOf(relay));
  };

  const connectGuest = async (
    asked: RelayRecord,
    { signal, lost }: Attempt,
    known: Pick<PreviewExpectations, 'hasStoodStill' | 'hasBeenSilent' | 'isSentAnew'>,
  ) => {
    const relay = () => list.find(asked.id);
    const { stream } = await startWhepPreview({
      url: asked.whepPreviewUrl ?? '',
      authorization: { scheme: 'Bearer', token: '', ...asked.authorization },
      iceServers: (asked.iceServers ?? []) as RTCIceServer[],
      signal,
      onStalled: lost,
      ...known,
      expectVideo: () => !relay()?.contributorVideoMuted && !relay()?.remoteVideoMuted,
      expectPictureToStart: () => {
        const { webClient, contributorVideoMuted, remoteVideoMuted, remoteAudioMuted } = relay() ?? {};
        const mayComeLater = webClient === true || remoteAudioMuted === true;
        return mayComeLater && contributorVideoMuted === false && !remoteVideoMuted;
      },
      // While the host mutes them, many apps send no sound at all.
      expectSound: () => {
        const { departed, remoteAudioMuted } = relay() ?? {};
        return !isSharedScreen(asked) && !departed && !remoteAudioMuted;
      },
      onHeard: () => {
        list.patchRelay(asked.id, { isHeard: true });
        signal.addEventListener('abort', () => list.patchRelay(asked.id, { isHeard: false }));
      },
      // A shared screen on which nothing moves sends few pictures, so this says nothing about it.
      ...(!isSharedScreen(asked) && {
        onVideoFlow: (videoFlowing) => {
          list.patchRelay(asked.id, { videoFlowing, videoFlowingAt: Date.now() });
          if (videoFlowing && isRtmpInput(asked)) list.patchRelay(asked.id, RECEIVING);
        },
      }),
    });
    if (signal.aborted) return;
    const [picture] = stream.getVideoTracks();
    if (picture) show(asked.id, picture);
    hear(asked, stream.getAudioTracks());
    // With the camera off, forget the old size, so that their name stays in the tile until this connection brings a
    // picture.
    const noPicture = relay()?.contributorVideoMuted && NO_SIZE;
    list.patchRelay(asked.id, { subscribeStatus: 'connected', subscribeError: '', ...noPicture });
    addLog(`[remote] ${guestNameOf(asked)} WHEP preview connected.`);
  };

  /** Also connects while no encoder sends yet, and then waits for one. */
  const connectEncoder = (asked: RelayRecord, attempt: Attempt) => {
    let trouble = '';
    return readStream({
      ...attempt,
      address: streamAddressOf(asked),
      authorization: asked.authorization,
      onSound: (track) => sound.actions.setEncoderTrack(asked, track),
      onPicture: (picture) => {
        show(asked.id, picture);
        list.patchRelay(asked.id, { ...RECEIVING, subscribeStatus: 'connected', subscribeError: trouble });
        addLog(`[remote] ${guestNameOf(asked)} RTMP preview connected.`);
      },
      onUnreadable: (isUnreadable) => {
        trouble = isUnreadable ? UNREADABLE : '';
        list.patchRelay(asked.id, { subscribeError: trouble });
        if (trouble) addLog(`[remote] RTMP preview failed for ${guestNameOf(asked)}: ${trouble}`);
      },
    });
  };

  const receive = (relayId: string, ended: AbortSignal) => {
    const relay = () => list.find(relayId);
    const change = (fields: Partial<GuestRelay>) => list.patchRelay(relayId, fields);
    const kind = () => (streamAddressOf(relay() ?? { id: '' }) ? 'RTMP' : 'WHEP');
    const isEncoder = kind() === 'RTMP' || isRtmpInput(relay() ?? { id: '' });
    let lostBy = '';
    let mutedAt = Number.NEGATIVE_INFINITY;
    const noteMute = () => {
      mutedAt = performance.now();
    };
    ended.addEventListener(
      'abort',
      watch(store, () => relay()?.remoteAudioMuted === true, noteMute),
    );
    return keepConnected({
      store,
      ended,
      ...(isEncoder && { pauseMsAfter: encoderPauseAfterMs }),
      connect: async (attempt) => {
        const asked = relay();
        if (!asked) return;
        if (asked.subscribeStatus !== 'connected') change({ subscribeStatus: 'connecting' });
        if (streamAddressOf(asked)) await connectEncoder(asked, attempt);
        else
          await connectGuest(asked, attempt, {
            hasStoodStill: lostBy === 'frames-stalled',
            hasBeenSilent: lostBy === 'sound-stalled',
            isSentAnew: () => performance.now() - mutedAt < SENDS_ANEW_WITHIN_MS,
          });
      },
      onLost: (reason) => {
        const lost = relay();
        lostBy = reason;
        addLog(`[remote] ${lost?.name} ${kind()} preview ${reason}; replacing the subscriber automatically.`);
        if (lost && isRtmpInput(lost)) change(OFFLINE);
      },
      onFailure: (problem, _pauseMs, failures) => {
        const asked = relay();
        if (asked && failures === 1) addLog(`[remote] ${kind()} preview failed for ${guestNameOf(asked)}: ${problem}`);
        // Some services refuse the address until the encoder sends. Then nothing is wrong yet.
        const isAwaited = asked !== undefined && isRtmpInput(asked) && !asked.inputReady;
        const told = isEncoder ? problem : `${problem} No picture or sound arrives from them. Trying again…`;
        change({ subscribeStatus: 'error', subscribeError: isAwaited ? '' : told });
        // The token may have expired. For guests, the list brings a new one; for the encoder, ask for it.
        if (asked && isRtmpInput(asked) && failures % CHECKS_INPUT_EVERY === 1) void checkInput();
      },
    });
  };

  const start = (relay: RelayRecord) => {
    const ending = new AbortController();
    receive(relay.id, ending.signal);
    const end = () => {
      hear(relay);
      ending.abort();
    };
    lines.set(relay.id, { address: addressOf(relay), end });
  };

  const forgetPictures = (isOver: (relayId: string) => boolean) => {
    for (const [relayId, picture] of [...pictures].filter(([id]) => isOver(id))) {
      pictures.delete(relayId);
      feeds.setTrack(remoteLayerId(relayId), null);
      picture.stop();
      // If they come back on stage, they get their tile with the next picture, like a newcomer.
      if (list.find(relayId)) list.patchRelay(relayId, { ...NO_SIZE, videoFlowing: undefined });
    }
  };

  const follow = () => {
    const state = store.getState();
    const { relays, absentGuests } = state;
    const isHere = (relay: RelayRecord) => partOf(relay, state) !== 'elsewhere';
    const wanted = relays.filter(isHere).filter(isInOwnProduction(state) ? isEncoderReceived : isReceived);
    const present = new Set(
      [...wanted, ...relays.filter(({ departed }) => departed), ...absentGuests].map(({ id }) => id),
    );
    // Do this before the connections end: a track that stops while it is read is never released by the browser.
    forgetPictures((relayId) => !present.has(relayId));
    for (const relay of relays) {
      const picture = pictures.get(relay.id);
      if (picture) feeds.setResting(picture, isHeldBack(relay));
    }
    for (const [relayId, { address, end }] of lines) {
      if (wanted.some((relay) => relay.id === relayId && addressOf(relay) === address)) continue;
      lines.delete(relayId);
      end();
    }
    for (const relay of wanted) if (!lines.has(relay.id)) start(relay);
  };

  /** The size changes when a guest turns their phone. */
  const noteSizes = () => {
    for (const relayId of lines.keys()) {
      const size = feeds.sources.getState()[remoteLayerId(relayId)]?.size;
      const relay = list.find(relayId);
      if (!size || !relay || (relay.videoWidth === size.width && relay.videoHeight === size.height)) continue;
      list.patchRelay(relayId, { videoWidth: size.width, videoHeight: size.height });
      const aspect = size.width >= size.height ? '16:9' : '9:16';
      addLog(`[relay] ${relay.name} video detected as ${aspect} (${size.width}x${size.height}, decoded).`);
    }
  };

  const stops = [
    watchFields(store, ['relays', 'absentGuests', 'contributorSession', 'system', 'remoteProduction'], follow),
    feeds.sources.subscribe(noteSizes),
  ];
  follow();
  return {
    dispose: () => {
      for (const stop of stops) stop();
      forgetPictures(() => true);
      for (const { end } of lines.values()) end();
      lines.clear();
    },
  };
};
