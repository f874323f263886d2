import { asFields, asText, type Fields } from '../http/fields';
import { SILENCE } from '../media/forwarding';
import type { Listeners } from '../media/incoming';
import type { Kind } from '../media/peers';
import { type Address, type Connection, publishTo, receiveFrom } from './connections';
import { drawClip, type Source, startCamera, startMicrophone, startSpeech, type Voice } from './sources';

export type Switches = { hasCamera: boolean; hasMicrophone: boolean; isPortrait: boolean; isMirrored: boolean };
export type Looks = { name: string; color: string; toneHz: number; voice: Voice };

/** The media server sends a report every second, but no notice when it ends a connection. */
const LOST_AFTER_MS = 4000;
/** After a longer pause, the stream counts as stopped. */
const FLOWS_FOR_MS = 1500;

type Given = Looks & {
  /** The addresses to send to and receive from, as given by the service. */
  ingest: Fields;
  switches: () => Switches;
  /** Everything that the guest receives. */
  onReceived: Pick<Listeners, 'onPacket' | 'onPictureLost'>;
};

/** The picture and sound that a guest sends and receives. */
export const createGuestMedia = ({ ingest, switches, onReceived, ...looks }: Given) => {
  const token = asText(asFields(ingest.authorization).token);
  const at = (url: unknown): Address => ({ url: asText(url), token });
  let publication: Awaited<ReturnType<typeof publishTo>> | undefined;
  let returns: Connection[] = [];
  let camera: Source | undefined;
  let microphone: Source | undefined;
  const clips: { upright?: Promise<Buffer>; lying?: Promise<Buffer> } = {};
  const receivedAt = new Map<Kind, number>();

  const lineOf = (kind: Kind) => publication?.lines.find((line) => line.kind === kind);

  const startPicture = async () => {
    camera?.end();
    camera = undefined;
    lineOf('picture')?.interrupt();
    const { hasCamera, isPortrait } = switches();
    if (!hasCamera) return;
    const position = isPortrait ? 'upright' : 'lying';
    clips[position] ??= drawClip({ ...looks, isPortrait });
    camera = await startCamera(await clips[position], {
      onPacket: (packet) => lineOf('picture')?.send(packet),
      onReport: (report) => lineOf('picture')?.report(report),
    });
  };
  const heard: Parameters<typeof startMicrophone>[1] = {
    onPacket: (packet) => lineOf('sound')?.send(switches().hasMicrophone ? packet : { ...packet, payload: SILENCE }),
    onReport: (report) => lineOf('sound')?.report(report),
  };
  const stopListening = () => {
    for (const connection of returns) connection.breakOff();
    returns = [];
  };

  return {
    publish: async (): Promise<void> => {
      publication?.breakOff();
      publication = await publishTo(at(ingest.whipUrl));
      microphone ??= await startMicrophone(looks.toneHz, heard);
      await startPicture();
    },
    /** Replaces the tone with a voice. */
    speak: async (words: string): Promise<void> => {
      microphone?.end();
      lineOf('sound')?.interrupt();
      microphone = await startSpeech(words, looks.voice, heard);
    },
    /** Call it again when the camera is turned, switched on or switched off. */
    startPicture,
    /** A speaker gets the sound of the others, without their own. The audience gets the sound of the show. */
    listen: async (isInAudience: boolean): Promise<void> => {
      stopListening();
      const { whepUrl, picture } = asFields(ingest.returnFeed);
      const { whepUrl: pictureUrl } = asFields(picture);
      const listeners: Listeners = {
        onPacket: (kind, packet) => {
          receivedAt.set(kind, Date.now());
          onReceived.onPacket(kind, packet);
        },
        onPictureLost: onReceived.onPictureLost,
        onReport: () => {},
      };
      if (isInAudience) returns.push(await receiveFrom(at(pictureUrl), listeners));
      else {
        returns.push(await receiveFrom(at(whepUrl), listeners));
        returns.push(await receiveFrom(at(pictureUrl), listeners, ['picture']));
      }
    },
    isPublished: (): boolean =>
      performance.now() - (lineOf('sound')?.heardAt() ?? Number.NEGATIVE_INFINITY) < LOST_AFTER_MS,
    receives: (kind: Kind): boolean => Date.now() - (receivedAt.get(kind) ?? 0) < FLOWS_FOR_MS,
    release: (): void => {
      camera?.end();
      microphone?.end();
      camera = undefined;
      microphone = undefined;
      publication?.breakOff();
      stopListening();
    },
  };
};
