import { type Store, watchFields } from '../../../store';
import type { Feeds } from '../../feeds';
import {
  type GuestRelay,
  isAdmitted,
  isContributor,
  isGuestGone,
  isInviteSlot,
  isRemotePreviewReady,
  isSharedScreen,
  isSilentAttendee,
  type RelayRecord,
  remoteLayerId,
} from '../../remote';
import type { StudioState } from '../../runtime';
import type { Sound } from '../../sound';
import { startWhepPreview } from '../../webrtc';
import type { GuestList } from '../guestList';
import { keepConnected } from './keepConnected';

const SENDING = ['connected', 'receiving', 'ready'];

type Given = {
  store: Store<StudioState>;
  list: Pick<GuestList, 'find' | 'patchRelay'>;
  feeds: Pick<Feeds, 'sources' | 'setTrack'>;
  sound: { actions: Pick<Sound['actions'], 'injectGuestTrack'> };
  addLog: (line: string) => void;
};

const nameOf = ({ guestName, name }: RelayRecord): string => guestName || name;

/** A guest without a camera is a guest: who is received does not depend on who is shown. */
export const isReceived = (relay: RelayRecord): boolean =>
  isContributor(relay) &&
  !isInviteSlot(relay) &&
  isAdmitted(relay) &&
  !isGuestGone(relay) &&
  !isSilentAttendee(relay) &&
  SENDING.includes(relay.status) &&
  Boolean(relay.whepPreviewUrl && relay.authorization?.token) &&
  isRemotePreviewReady(relay);

const addressOf = ({ whepPreviewUrl, authorization }: GuestRelay): string =>
  `${whepPreviewUrl} ${authorization?.token}`;

/** The name of a guest's channel without its "guest:". */
const voiceOf = ({ audioChannelName = '' }: GuestRelay): string => audioChannelName.replace(/^guest:/, '');

/** What comes in: one connection for each guest, however many layers show them. */
export const createPreviews = ({ store, list, feeds, sound, addLog }: Given) => {
  const lines = new Map<string, { address: string; end: () => void }>();
  /** Relays with a picture, which outlives its connection. */
  const pictured = new Set<string>();

  const receive = (relayId: string, ended: AbortSignal) => {
    const relay = () => list.find(relayId);
    const change = (fields: Partial<GuestRelay>) => list.patchRelay(relayId, fields);
    return keepConnected({
      ended,
      connect: async ({ signal, lost }) => {
        const asked = relay();
        if (!asked) return;
        if (asked.subscribeStatus !== 'connected') change({ subscribeStatus: 'connecting' });
        const { stream } = await startWhepPreview({
          url: asked.whepPreviewUrl ?? '',
          authorization: { scheme: 'Bearer', token: '', ...asked.authorization },
          iceServers: (asked.iceServers ?? []) as RTCIceServer[],
          signal,
          onStalled: lost,
          expectVideo: () => !relay()?.contributorVideoMuted && !relay()?.remoteVideoMuted,
          expectPictureToStart: () => {
            const { webClient, contributorVideoMuted, remoteVideoMuted } = relay() ?? {};
            return webClient === true && contributorVideoMuted === false && !remoteVideoMuted;
          },
          expectSound: () => !isSharedScreen(relay() ?? { id: '' }) && !relay()?.departed,
          onVideoFlow: (videoFlowing) => change({ videoFlowing, videoFlowingAt: Date.now() }),
        });
        if (signal.aborted) return;
        const [picture] = stream.getVideoTracks();
        if (picture) feeds.setTrack(remoteLayerId(relayId), picture, { isContinued: true });
        if (picture) pictured.add(relayId);
        sound.actions.injectGuestTrack(voiceOf(asked), new MediaStream(stream.getAudioTracks()), nameOf(asked));
        // The tile of a camera that is off stays until this connection brings its first picture.
        const noPicture = relay()?.contributorVideoMuted && { videoWidth: undefined, videoHeight: undefined };
        change({ subscribeStatus: 'connected', subscribeError: '', ...noPicture });
        addLog(`[remote] ${nameOf(asked)} WHEP preview connected.`);
      },
      onLost: (reason) => {
        const name = relay()?.name;
        addLog(`[remote] ${name} WHEP preview ${reason}; replacing the subscriber automatically.`);
      },
      onFailure: (problem, _pauseMs, failures) => {
        const asked = relay();
        if (asked && failures === 1) addLog(`[remote] WHEP preview failed for ${nameOf(asked)}: ${problem}`);
        change({ subscribeStatus: 'error', subscribeError: problem });
      },
    });
  };

  const start = (relay: RelayRecord) => {
    const ending = new AbortController();
    receive(relay.id, ending.signal);
    const end = () => {
      sound.actions.injectGuestTrack(voiceOf(relay), new MediaStream());
      ending.abort();
    };
    lines.set(relay.id, { address: addressOf(relay), end });
  };

  const forgetPictures = (isOver: (relayId: string) => boolean) => {
    for (const relayId of [...pictured].filter(isOver)) {
      pictured.delete(relayId);
      feeds.setTrack(remoteLayerId(relayId), null);
    }
  };

  const follow = () => {
    const { relays, absentGuests } = store.getState();
    const wanted = relays.filter(isReceived);
    const present = new Set(
      [...wanted, ...relays.filter(({ departed }) => departed), ...absentGuests].map(({ id }) => id),
    );
    // Before the tracks end: one that stops while it is read stays in the browser.
    forgetPictures((relayId) => !present.has(relayId));
    for (const [relayId, { address, end }] of lines) {
      if (wanted.some((relay) => relay.id === relayId && addressOf(relay) === address)) continue;
      lines.delete(relayId);
      end();
    }
    for (const relay of wanted) if (!lines.has(relay.id)) start(relay);
  };

  /** A phone that is turned sends another shape. */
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

  const stops = [watchFields(store, ['relays', 'absentGuests'], follow), feeds.sources.subscribe(noteSizes)];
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
