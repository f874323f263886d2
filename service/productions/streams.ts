import { createHmac } from 'node:crypto';
import { Refusal } from '../http/refusal';
import type { Answer, BroadcastVideo, MediaServer } from '../media';
import type { Plain } from '../plain/differences';
import type { Contribution } from './records';
import type { Store } from './store';

export type Direction = 'publish' | 'view';
/** A stream that somebody may connect to. */
export type Line = { name: string; isOver: boolean; connect: (offer: string) => Promise<Answer> };

const FROM_GUEST = ['camera', 'screen'];
const PICTURE = 'picture';
const GUEST_VIDEO: BroadcastVideo = { width: 1280, height: 720, frameRate: 30, maxBitrateKbps: 2500 };
/** More than for guests, because the audience sees nothing else. */
const AUDIENCE_KBPS = 5000;
/** A whole Studio can join as a guest, with a composed picture. */
const STUDIO_VIDEO: BroadcastVideo = { width: 1920, height: 1080, frameRate: 30, maxBitrateKbps: 6000 };
const VIDEO: Record<string, BroadcastVideo> = {
  [PICTURE]: { width: 1280, height: 720, frameRate: 30, maxBitrateKbps: 1500 },
  // Holds a picture only while there is no shared one.
  return: { width: 640, height: 360, frameRate: 30, maxBitrateKbps: 600 },
};

const videoOf = ({ client }: Contribution): BroadcastVideo =>
  client === 'studio_desktop' ? STUDIO_VIDEO : GUEST_VIDEO;

const nameOf = ({ productionId, id, sourceType }: Contribution, kind: string = sourceType): string =>
  `${productionId}_${id}_${kind}`;
const pictureOf = ({ productionId }: Pick<Contribution, 'productionId'>): string => `${productionId}_${PICTURE}`;

type Given = { store: Store; media: MediaServer; plain: Plain };

/**
 * The streams of the guests, the host's return feed to each of them, and the one picture that all of them see. Host and
 * guest have separate tokens for every contribution, so nobody can hear or replace somebody else.
 */
export const createStreams = ({ store, media, plain }: Given) => {
  const opened = new Set<string>();
  /** By contribution: the guest's connections to the shared picture. */
  const watching = new Map<string, Set<string>>();

  /** A guest who continues on another computer gets a new token, so the first computer cannot connect again. */
  const tokenFor = (side: 'host' | 'guest', { id, signInId = '' }: Contribution): string =>
    createHmac('sha256', store.streamSecret())
      .update(side === 'guest' ? `guest ${id} ${signInId}` : `host ${id}`)
      .digest('base64url');

  const audienceToken = (productionId: string): string =>
    createHmac('sha256', store.streamSecret()).update(`audience ${productionId}`).digest('base64url');

  const applyControls = (contribution: Contribution): void => {
    const { audioMuted: isHeld, videoMuted } = contribution.controls;
    const audioMuted = isHeld || contribution.webinar?.isMicOpen === false;
    const name = nameOf(contribution);
    // Send silence, because a stream without any sound looks like a broken connection.
    const muted = plain.has('guests') ? false : 'silence';
    if (opened.has(name)) media.setForwarding(name, { picture: !videoMuted, sound: audioMuted ? muted : true });
  };
  const openNamed = (name: string, video = GUEST_VIDEO): boolean => {
    if (opened.has(name)) return false;
    media.open(name, VIDEO[name.split('_').at(-1) ?? ''] ?? video, []);
    opened.add(name);
    return true;
  };
  const open = (name: string, contribution: Contribution): void => {
    if (openNamed(name, videoOf(contribution))) applyControls(contribution);
  };
  const close = async (names: string[]): Promise<void> => {
    const open = names.filter((name) => opened.delete(name));
    await Promise.all(open.map((name) => media.close(name)));
  };

  const connect = async (direction: Direction, name: string, contribution: Contribution, offer: string) => {
    open(name, contribution);
    const connected = await media[direction](name, offer);
    if (direction === 'publish' || name !== pictureOf(contribution)) return connected;
    // The guest may have been removed while the offer was answered.
    if (store.find('contributions', contribution.id)?.endReason) await media.closeResource(connected.resourceId);
    else watching.set(contribution.id, new Set(watching.get(contribution.id)).add(connected.resourceId));
    return connected;
  };

  /** The picture and the sound of a webinar, which has an audience before anybody is on its stage. */
  const findAudienceLine = (name: string, token: string): Line | undefined => {
    const production = store.find('productions', name.split('_')[0] ?? '');
    if (!production || name !== pictureOf({ productionId: production.id }) || token !== audienceToken(production.id))
      return undefined;
    return {
      name,
      isOver: production.endedAt !== null,
      connect: (offer) => {
        openNamed(name);
        return media.publish(name, offer, AUDIENCE_KBPS);
      },
    };
  };

  return {
    findLine: (direction: Direction, name: string, token: string): Line | undefined => {
      const audienceLine = direction === 'publish' && findAudienceLine(name, token);
      if (audienceLine) return audienceLine;
      const isFromGuest = FROM_GUEST.includes(name.split('_').at(-1) ?? '');
      const side = isFromGuest === (direction === 'publish') ? 'guest' : 'host';
      const contribution = store
        .all('contributions')
        .filter((one) => [nameOf(one), nameOf(one, 'return'), pictureOf(one)].includes(name))
        .find((one) => token === tokenFor(side, one));
      if (!contribution) return undefined;
      if (side === 'guest' && !isFromGuest && contribution.admissionStatus === 'pending')
        throw new Refusal(403, 'The host has not let you in yet.', { code: 'NOT_ADMITTED' });
      return {
        name,
        isOver: contribution.endReason !== null,
        connect: (offer) => connect(direction, name, contribution, offer),
      };
    },
    applyControls,
    /** Some guests connect again when the host mutes them, and whoever received them gets nothing more. */
    sendAnew: (contribution: Contribution): void => {
      const name = nameOf(contribution);
      if (plain.has('guests') && opened.has(name)) media.forgetViewers(name);
    },
    /** Ends everything that a guest sends and receives. */
    cut: async (contribution: Contribution): Promise<void> => {
      const resources = [...(watching.get(contribution.id) ?? [])];
      watching.delete(contribution.id);
      await Promise.all(resources.map(media.closeResource));
      await close([...FROM_GUEST, 'return'].map((kind) => nameOf(contribution, kind)));
    },
    cutPicture: (productionId: string): Promise<void> => close([`${productionId}_${PICTURE}`]),

    /** Where the host sends the picture and sound for a webinar's whole audience. */
    forAudience: (productionId: string, mediaAddress: string) => ({
      whipUrl: addressesAt(mediaAddress)('whip', pictureOf({ productionId })),
      authorization: { scheme: 'Bearer', token: audienceToken(productionId) },
      iceServers: [],
    }),
    /** Where the host receives the guest, and sends the return feed. */
    forHost: (contribution: Contribution, mediaAddress: string) => {
      const until = plain.has('fresh') ? `&until=${Date.now()}` : '';
      const to = (kind: 'whep' | 'whip', name: string) => addressesAt(mediaAddress)(kind, name) + until;
      const returnFeed = {
        whipUrl: to('whip', nameOf(contribution, 'return')),
        picture: { whipUrl: to('whip', pictureOf(contribution)) },
      };
      return {
        whepPreviewUrl: to('whep', nameOf(contribution)),
        streamKey: nameOf(contribution),
        authorization: { scheme: 'Bearer', token: tokenFor('host', contribution) },
        iceServers: [],
        ...(contribution.admissionStatus === 'approved' && { returnFeed }),
      };
    },
    /** Where the guest sends to, and receives from once admitted. */
    forGuest: (contribution: Contribution, mediaAddress: string) => {
      const to = addressesAt(mediaAddress);
      return {
        protocol: 'whip',
        whipUrl: to('whip', nameOf(contribution)),
        authorization: { scheme: 'Bearer', token: tokenFor('guest', contribution) },
        iceServers: [],
        video: videoOf(contribution),
        audio: { sampleRate: 48_000, channels: 2, bitrateKbps: 128 },
        returnFeed: {
          whepUrl: to('whep', nameOf(contribution, 'return')),
          picture: { whepUrl: to('whep', pictureOf(contribution)) },
        },
      };
    },
  };
};
export type Streams = ReturnType<typeof createStreams>;

const addressesAt = (mediaAddress: string) => (protocol: 'whip' | 'whep', name: string) =>
  `${mediaAddress}/webrtc/${protocol}/?${new URLSearchParams({ app: 'vero', stream: name })}`;
